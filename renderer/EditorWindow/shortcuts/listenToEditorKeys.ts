import { readKey } from '../../../bridge/readKey';
import type { EditorHistory } from '../document/history/editorHistory';
import { isTextField } from '../document/textFields';
import type { TimelineControls } from '../document/windowParts';
import type { EditingController } from '../editing/editingController';
import { commands, type ShortcutAction } from './commands';
import { isKeptByFocus, type KeyKind } from './keysOfFocus';
import { isSelectAll, matchesShortcut } from './shortcutKeys';
import { configurableShortcutActions, type ShortcutMap } from './shortcutTables';

/**
 * Whether a held key does more than its press was meant for. What the press has done may have put the
 * focus into a text field, which would take the key for letters; and Enter presses a button again and
 * again.
 */
function isOverdone({ repeat, key, target }: KeyboardEvent, pressedOn: EventTarget | null) {
  if (!repeat) return false;
  if (key === 'Enter' && !(target instanceof HTMLTextAreaElement)) return true;
  return target !== pressedOn && (key.length === 1 || key === 'Enter');
}

type HistoryStep = 'handleUndo' | 'handleRedo';

/** Null when the keys mean neither. */
function readHistoryStep(event: KeyboardEvent, isMac: boolean): HistoryStep | null {
  if (event.altKey || !(isMac ? event.metaKey : event.ctrlKey)) return null;
  const key = readKey(event);
  if (key === 'z') return event.shiftKey ? 'handleRedo' : 'handleUndo';
  return key === 'y' && !isMac && !event.metaKey ? 'handleRedo' : null;
}

const KINDS: Readonly<Record<string, KeyKind>> = {
  Tab: 'tab',
  ' ': 'press',
  Enter: 'press',
  ArrowLeft: 'arrow',
  ArrowRight: 'arrow',
  ArrowUp: 'arrow',
  ArrowDown: 'arrow',
  Home: 'arrow',
  End: 'arrow',
};

interface EditorKeysContext {
  isMac: boolean;
  shortcuts: ShortcutMap;
  history: Pick<EditorHistory, HistoryStep>;
  playback: Pick<EditingController['playback'], 'togglePlayPause'>;
  /** Null while no recording is open. */
  findTimeline(): TimelineControls | null;
}

/**
 * Lets the keys act on the edit that don't stay with what has the focus, before any control sees them;
 * returns the way to stop.
 */
export function listenToEditorKeys({
  isMac,
  shortcuts,
  history,
  playback,
  findTimeline,
}: EditorKeysContext): () => void {
  let cameWithTab = false;
  /** What had the focus when the key was pressed that may still be held. */
  let pressedOn: EventTarget | null = null;

  const findAction = (event: KeyboardEvent): ShortcutAction | undefined =>
    event.key === 'Delete' || event.key === 'Backspace'
      ? 'deleteSelected'
      : configurableShortcutActions.find((name) => matchesShortcut(event, shortcuts[name], isMac));

  const findKind = (event: KeyboardEvent, action: ShortcutAction | undefined): KeyKind => {
    const { key, ctrlKey, altKey, metaKey } = event;
    if (action === 'deleteSelected' || isSelectAll(event, isMac)) return 'selection';
    const isLetter = key.length === 1 && !ctrlKey && !altKey && !metaKey;
    return KINDS[key] ?? (isLetter ? 'letter' : 'other');
  };

  /** False when the editor has no use for the key. */
  const act = (event: KeyboardEvent, step: HistoryStep | null, action?: ShortcutAction) => {
    const timeline = findTimeline();
    if (step) history[step]();
    else if (!action && !timeline?.handleKey(event, isMac)) return false;
    else if (action && !event.repeat) commands[action].run({ timeline, playback });
    // The next keys are meant for what this one has done there.
    if (!step && action !== 'playPause') timeline?.focus();
    return true;
  };

  const handleKey = (event: KeyboardEvent) => {
    const { target, key, repeat } = event;
    const step = readHistoryStep(event, isMac);
    if (!repeat) pressedOn = target;
    if (!step && isOverdone(event, pressedOn)) {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    const action = findAction(event);
    const kind = step ? 'history' : findKind(event, action);
    if (!isKeptByFocus(target, kind, cameWithTab) && act(event, step, action)) {
      event.preventDefault();
      event.stopPropagation();
    }
    if (key === 'Tab') cameWithTab = true;
  };
  /** Unless the key has closed what the field stands in. */
  const leaveField = ({ key, target, defaultPrevented }: KeyboardEvent) => {
    if (key === 'Escape' && !defaultPrevented && isTextField(target)) findTimeline()?.focus();
  };
  /** Counts until something else has the focus: the window may lose it for a moment. */
  const noteTyping = ({ type, target }: Event) => {
    for (const field of document.querySelectorAll('[data-typed]')) {
      field.toggleAttribute('data-typed', field === target);
    }
    if (type === 'beforeinput') (target as Element).toggleAttribute('data-typed', true);
  };
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  addEventListener('keydown', handleKey, options);
  addEventListener('keydown', leaveField, { signal: listening.signal });
  addEventListener('beforeinput', noteTyping, options);
  addEventListener('focusin', noteTyping, options);
  addEventListener(
    'pointerdown',
    () => {
      cameWithTab = false;
    },
    options,
  );
  return () => listening.abort();
}
