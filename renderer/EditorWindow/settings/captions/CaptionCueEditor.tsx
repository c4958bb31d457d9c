import { ArrowsMergeIcon, ScissorsIcon, TrashIcon } from '@phosphor-icons/react';
import { type FocusEvent, type KeyboardEvent, useRef, useState } from 'react';
import { formatClock } from '../../../locales/formatClock';
import { useI18n } from '../../../locales/i18n';
import { clamp } from '../../../project/clamp';
import type { CaptionCue } from '../../../project/types';
import { Button } from '../../../ui/Button';
import { TextArea, TextField } from '../../../ui/TextField';
import { useEditorStores } from '../../document/EditorStoresProvider';
import { useTypedText } from '../../document/useTypedText';
import { useEditingController, useTimelineProjection } from '../../editor/EditorProvider';
import { useDeletion } from '../useDeletion';
import { parseCueTime } from './cueTime';

/** Enter saves what a field says, Escape doesn't, and the next keys are meant for the timeline. */
function useLeavingByKey() {
  const { parts } = useEditorStores();
  const isCancelled = useRef(false);
  const leaveByKey = (event: KeyboardEvent) => {
    const isDone = event.key === 'Enter' && !event.shiftKey;
    if (!isDone && event.key !== 'Escape') return;
    event.preventDefault();
    isCancelled.current = !isDone;
    parts.timelineRef.current?.focus();
    isCancelled.current = false;
  };
  return { isCancelled, leaveByKey };
}

function CueText({ cue }: { cue: CaptionCue }) {
  const { t } = useI18n();
  const { project } = useEditorStores();
  const { captionCommands } = useEditingController();
  /** What the field says while it has the focus, once that differs from the caption. */
  const [draft, setDraft] = useState<string | null>(null);
  const edited = draft?.trim() || cue.text;
  useTypedText(edited !== cue.text, project.getState().setHasTypedText);
  const { isCancelled, leaveByKey } = useLeavingByKey();

  const leave = (event: KeyboardEvent) => {
    leaveByKey(event);
    // A caption that was just added, and got no words.
    if (event.defaultPrevented && !edited) captionCommands.handleSelectCaption(null);
  };
  const commit = ({ currentTarget }: FocusEvent) => {
    // Without an earlier text to go back to, all that was typed would be lost.
    const isTakenBack = isCancelled.current && cue.text !== '';
    if (!isTakenBack && edited !== cue.text) captionCommands.handleCaptionTextEdit(cue.id, edited);
    // The user will go on typing here after a save, or a look at another window.
    if (document.activeElement !== currentTarget) setDraft(null);
  };
  return (
    <TextArea
      label={t('settings.captions.editor.text')}
      value={draft ?? cue.text}
      onChange={setDraft}
      // A caption without text was just added.
      autoFocus={cue.text === ''}
      data-awaits-text={cue.text === '' ? '' : undefined}
      onFocus={() => captionCommands.handleBeginCaptionEdit(cue.id)}
      onKeyDown={leave}
      onBlur={commit}
    />
  );
}

/** When a caption begins or ends on the ruler; nothing where no clip shows it. */
function CueTime({ id, edge, label }: { id: string; edge: 'startMs' | 'endMs'; label: string }) {
  const { project } = useEditorStores();
  const { captionCommands } = useEditingController();
  const timeMs = useTimelineProjection(
    ({ effectiveCaptionRegions }) => effectiveCaptionRegions.find((cue) => cue.id === id)?.[edge],
  );
  const [draft, setDraft] = useState<string | null>(null);
  useTypedText(draft !== null, project.getState().setHasTypedText);
  const { isCancelled, leaveByKey } = useLeavingByKey();

  const commit = ({ nativeEvent, currentTarget }: FocusEvent) => {
    // After a look at another window the user goes on typing here. A save takes what is there.
    if (nativeEvent.isTrusted && document.activeElement === currentTarget) return;
    const typedMs = draft === null || isCancelled.current ? null : parseCueTime(draft);
    setDraft(null);
    if (typedMs !== null && typedMs !== timeMs) {
      captionCommands.handleCaptionRetime(id, edge, typedMs);
    }
  };
  return (
    <TextField
      label={label}
      value={draft ?? (timeMs === undefined ? '' : formatClock(timeMs, 3))}
      disabled={timeMs === undefined}
      onChange={setDraft}
      onKeyDown={leaveByKey}
      onBlur={commit}
      className="tabular-nums"
    />
  );
}

/** Changes one caption. */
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
        <CueTime id={cue.id} edge="startMs" label={t('settings.captions.editor.start')} />
        <CueTime id={cue.id} edge="endMs" label={t('settings.captions.editor.end')} />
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
