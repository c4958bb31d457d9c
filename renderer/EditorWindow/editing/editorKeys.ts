import type { EditorHistory } from '../document/editorHistory';
import { isTextField } from '../document/textFields';

/** A dialog covers the editor: what is pressed there is meant for its buttons and fields. */
function isInDialog({ target }: KeyboardEvent): boolean {
  return target instanceof Element && target.closest('[data-modal]') !== null;
}

type HistoryStep = 'undo' | 'redo';

/** Null when the keys mean neither. */
function readHistoryStep(event: KeyboardEvent, isMac: boolean): HistoryStep | null {
  if (event.altKey || !(isMac ? event.metaKey : event.ctrlKey)) return null;
  const key = event.key.toLowerCase();
  if (key === 'z') return event.shiftKey ? 'redo' : 'undo';
  return key === 'y' && !isMac && !event.metaKey ? 'redo' : null;
}

/**
 * The keys that work wherever the focus is, but for text fields and dialogs, which keep their own.
 * Listens before any control does; returns the way to stop.
 */
export function listenToEditorKeys({
  isMac,
  isPlayPause,
  history,
  togglePlayPause,
}: {
  isMac: boolean;
  /** Whether the keys are those that the user has chosen for playing and pausing. */
  isPlayPause(event: KeyboardEvent): boolean;
  history: Pick<EditorHistory, 'handleUndo' | 'handleRedo'>;
  togglePlayPause(): void;
}): () => void {
  const handleKey = (event: KeyboardEvent) => {
    if (isTextField(event.target) || isInDialog(event)) return;
    const step = readHistoryStep(event, isMac);
    if (!step && !isPlayPause(event)) return;
    event.preventDefault();
    if (step === 'undo') history.handleUndo();
    else if (step === 'redo') history.handleRedo();
    else togglePlayPause();
  };
  window.addEventListener('keydown', handleKey, true);
  return () => window.removeEventListener('keydown', handleKey, true);
}
