import { readKey } from '../../../bridge/readKey';
import type { EditorHistory } from '../document/history/editorHistory';
import { isTextField } from '../document/textFields';

/** Open menus, lists and dialogs keep their keys: a letter chooses an entry there. */
const OPEN_PARTS = '[role=dialog], [role=menu], [role=listbox]';
/** Controls that do something of their own when the space bar is pressed. */
const PRESSED_BY_SPACE =
  'button, summary, input, [role=button], [role=switch], [role=checkbox], [role=radio], [role=tab], [role=combobox]';

/**
 * Fields that get the focus by themselves. As long as nothing was typed there, the undo keys are
 * meant for the edit.
 */
const WAITING_FIELDS = '[data-awaits-text]';

const isIn = ({ target }: KeyboardEvent, parts: string) =>
  target instanceof Element && target.closest(parts) !== null;

/** A closed list can be set by typing the start of an entry. */
function isMeantForControl(event: KeyboardEvent): boolean {
  return event.key === ' ' ? isIn(event, PRESSED_BY_SPACE) : isIn(event, '[role=combobox]');
}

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

type HistoryStep = 'undo' | 'redo';

/** Null when the keys mean neither. */
function readHistoryStep(event: KeyboardEvent, isMac: boolean): HistoryStep | null {
  if (event.altKey || !(isMac ? event.metaKey : event.ctrlKey)) return null;
  const key = readKey(event);
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo';
  return key === 'y' && !isMac && !event.metaKey ? 'redo' : null;
}

/**
 * The keys that work wherever the focus is, but for text fields and what is open over the editor,
 * which keep their own. Listens before any control does; returns the way to stop.
 */
export function listenToEditorKeys({
  isMac,
  findCommand,
  history,
}: {
  isMac: boolean;
  /** What the keys do that the user has chosen; null when they mean nothing. */
  findCommand(event: KeyboardEvent): (() => void) | null;
  history: Pick<EditorHistory, 'handleUndo' | 'handleRedo'>;
}): () => void {
  // After a click on a control, the space bar plays the film. After reaching a control by keyboard,
  // it presses the control.
  let isFocusByKeyboard = false;
  const notePress = () => {
    isFocusByKeyboard = false;
  };
  /** What had the focus when the key was pressed that may still be held. */
  let pressedOn: EventTarget | null = null;
  let hasTyped = false;
  const noteTyping = ({ type }: Event) => {
    hasTyped = type === 'beforeinput';
  };
  const handleKey = (event: KeyboardEvent) => {
    if (event.key === 'Tab') isFocusByKeyboard = true;
    const step = readHistoryStep(event, isMac);
    if (!event.repeat) pressedOn = event.target;
    if (!step && isOverdone(event, pressedOn)) {
      event.preventDefault();
      event.stopImmediatePropagation();
      return;
    }
    const isFieldWaiting = step !== null && !hasTyped && isIn(event, WAITING_FIELDS);
    if ((isTextField(event.target) && !isFieldWaiting) || isIn(event, '[data-modal]')) return;
    const isTaken = isIn(event, OPEN_PARTS) || (isFocusByKeyboard && isMeantForControl(event));
    const command = step || isTaken ? null : findCommand(event);
    if (!step && !command) return;
    event.preventDefault();
    if (step === 'undo') history.handleUndo();
    else if (step === 'redo') history.handleRedo();
    else if (!event.repeat) command?.();
  };
  window.addEventListener('pointerdown', notePress, true);
  window.addEventListener('focusin', noteTyping, true);
  window.addEventListener('beforeinput', noteTyping, true);
  window.addEventListener('keydown', handleKey, true);
  return () => {
    window.removeEventListener('focusin', noteTyping, true);
    window.removeEventListener('beforeinput', noteTyping, true);
    window.removeEventListener('pointerdown', notePress, true);
    window.removeEventListener('keydown', handleKey, true);
  };
}
