import { ArrowsMergeIcon, ScissorsIcon, TrashIcon } from '@phosphor-icons/react';
import { type FocusEvent, type KeyboardEvent, useRef, useState } from 'react';
import { formatClock } from '../../../formatClock';
import { useI18n } from '../../../locales/i18n';
import { clamp } from '../../../project/clamp';
import type { CaptionCue } from '../../../project/types';
import { Button } from '../../../ui/Button';
import { TextArea, TextField } from '../../../ui/TextField';
import { useEditorStores } from '../../document/EditorStoresProvider';
import { useTypedText } from '../../document/useTypedText';
import { useEditingController } from '../../editor/EditorProvider';
import { useDeletion } from '../useDeletion';
import { parseCueTime } from './cueTime';

function CueText({ cue }: { cue: CaptionCue }) {
  const { t } = useI18n();
  const { parts, project } = useEditorStores();
  const { captionCommands } = useEditingController();
  /** What the field says while it has the focus, once that differs from the caption. */
  const [draft, setDraft] = useState<string | null>(null);
  const edited = draft?.trim() || cue.text;
  useTypedText(edited !== cue.text, project.getState().setHasTypedText);
  const isCancelled = useRef(false);

  const leaveByKey = (event: KeyboardEvent) => {
    const isDone = event.key === 'Enter' && !event.shiftKey;
    if (!isDone && event.key !== 'Escape') return;
    event.preventDefault();
    isCancelled.current = !isDone;
    parts.timelineRef.current?.focus();
  };
  const commit = ({ currentTarget }: FocusEvent) => {
    if (!isCancelled.current && edited !== cue.text) {
      captionCommands.handleCaptionTextEdit(cue.id, edited);
    }
    isCancelled.current = false;
    // When only the window has lost the focus, the user will go on typing here.
    if (document.activeElement !== currentTarget) setDraft(null);
  };
  const begin = ({ currentTarget }: FocusEvent<HTMLTextAreaElement>) => {
    captionCommands.handleBeginCaptionEdit(cue.id);
    // Saving the project takes the focus for a moment.
    if (currentTarget.value !== cue.text) setDraft(currentTarget.value);
  };
  return (
    <TextArea
      label={t('settings.captions.editor.text')}
      value={draft ?? cue.text}
      onChange={setDraft}
      // A caption without text was just added.
      autoFocus={cue.text === ''}
      data-awaits-text={cue.text === '' ? '' : undefined}
      onFocus={begin}
      onKeyDown={leaveByKey}
      onBlur={commit}
    />
  );
}

function CueTime({
  cue,
  end,
  label,
}: {
  cue: CaptionCue;
  end: 'startMs' | 'endMs';
  label: string;
}) {
  const { project } = useEditorStores();
  const { captionCommands } = useEditingController();
  const [draft, setDraft] = useState<string | null>(null);
  useTypedText(draft !== null, project.getState().setHasTypedText);

  const commit = () => {
    const timeMs = draft === null ? null : parseCueTime(draft);
    setDraft(null);
    if (timeMs === null || timeMs === cue[end]) return;
    const span = { startMs: cue.startMs, endMs: cue.endMs, [end]: timeMs };
    if (span.startMs < span.endMs) captionCommands.handleCaptionRetime(cue.id, span);
  };
  return (
    <TextField
      label={label}
      value={draft ?? formatClock(cue[end], 3)}
      onChange={setDraft}
      onKeyDown={({ key }) => {
        if (key === 'Enter') commit();
        if (key === 'Escape') setDraft(null);
      }}
      onBlur={commit}
      className="tabular-nums"
    />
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
      <CueText key={`text:${cue.id}`} cue={cue} />
      <div key={`times:${cue.id}`} className="grid grid-cols-2 gap-2">
        <CueTime cue={cue} end="startMs" label={t('settings.captions.editor.start')} />
        <CueTime cue={cue} end="endMs" label={t('settings.captions.editor.end')} />
      </div>
      <div className="flex flex-wrap gap-2 *:grow">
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
