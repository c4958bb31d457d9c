import { ArrowsMergeIcon, ScissorsIcon, TrashIcon } from '@phosphor-icons/react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { formatClock } from '../../../formatClock';
import { useI18n } from '../../../locales/i18n';
import { clamp } from '../../../project/clamp';
import type { CaptionCue } from '../../../project/types';
import { Button } from '../../../ui/Button';
import { TextArea, TextField } from '../../../ui/TextField';
import { useEditorStores } from '../../document/EditorStoresProvider';
import { useEditingController } from '../../editor/EditorProvider';
import { useDeletion } from '../useDeletion';
import { parseCueTime } from './cueTime';

function leaveOnEnter(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Enter' || event.shiftKey) return;
  event.preventDefault();
  event.currentTarget.blur();
}

function CueText({ cue }: { cue: CaptionCue }) {
  const { t } = useI18n();
  const { captionCommands } = useEditingController();
  const [text, setText] = useState(cue.text);
  const isCancelled = useRef(false);

  const handleKey = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key === 'Escape') {
      isCancelled.current = true;
      event.currentTarget.blur();
    }
    leaveOnEnter(event);
  };
  const commit = () => {
    const edited = text.trim();
    if (!isCancelled.current && edited && edited !== cue.text) {
      captionCommands.handleCaptionTextEdit(cue.id, edited);
    } else {
      setText(cue.text);
    }
    isCancelled.current = false;
  };
  return (
    <TextArea
      label={t('settings.captions.editor.text')}
      value={text}
      onChange={setText}
      // A caption without text was just added.
      autoFocus={cue.text === ''}
      onFocus={() => captionCommands.handleBeginCaptionEdit(cue.id)}
      onKeyDown={handleKey}
      onBlur={commit}
    />
  );
}

function CueTimes({ cue }: { cue: CaptionCue }) {
  const { t } = useI18n();
  const { captionCommands } = useEditingController();
  const shown = { start: formatClock(cue.startMs, 3), end: formatClock(cue.endMs, 3) };
  const [times, setTimes] = useState(shown);

  const commit = () => {
    const startMs = parseCueTime(times.start);
    const endMs = parseCueTime(times.end);
    if (startMs === null || endMs === null || endMs <= startMs) {
      setTimes(shown);
    } else if (startMs !== cue.startMs || endMs !== cue.endMs) {
      captionCommands.handleCaptionRetime(cue.id, { startMs, endMs });
    }
  };
  const field = (end: 'start' | 'end', label: string) => (
    <TextField
      label={label}
      value={times[end]}
      onChange={(text) => setTimes({ ...times, [end]: text })}
      onKeyDown={leaveOnEnter}
      onBlur={commit}
      className="tabular-nums"
    />
  );
  return (
    <div className="grid grid-cols-2 gap-2">
      {field('start', t('settings.captions.editor.start'))}
      {field('end', t('settings.captions.editor.end'))}
    </div>
  );
}

/** Changes one caption. Its times are those of the recording. */
export function CaptionCueEditor({ cue, nextId }: { cue: CaptionCue; nextId: string | undefined }) {
  const { t } = useI18n();
  const { ui } = useEditorStores();
  const { captionCommands } = useEditingController();
  const deleteThenLeave = useDeletion();
  const split = () => {
    const playheadMs = Math.round(1000 * ui.getState().currentTime);
    captionCommands.handleCaptionSplit(cue.id, clamp(playheadMs, cue.startMs, cue.endMs));
  };
  return (
    <div className="flex flex-col gap-3">
      {/* A change from elsewhere replaces what is being typed. */}
      <CueText key={`text:${cue.id}:${cue.text}`} cue={cue} />
      <CueTimes key={`times:${cue.id}:${cue.startMs}:${cue.endMs}`} cue={cue} />
      <div className="grid grid-cols-3 gap-2">
        <Button icon={<ScissorsIcon size={16} />} onClick={split}>
          {t('settings.captions.editor.split')}
        </Button>
        <Button
          icon={<ArrowsMergeIcon size={16} />}
          disabled={nextId === undefined}
          onClick={() => nextId && captionCommands.handleCaptionMerge(cue.id, nextId)}
        >
          {t('settings.captions.editor.merge')}
        </Button>
        <Button
          variant="danger"
          icon={<TrashIcon size={16} />}
          onClick={() => deleteThenLeave(() => captionCommands.handleCaptionDelete(cue.id))}
        >
          {t('settings.captions.editor.delete')}
        </Button>
      </div>
    </div>
  );
}
