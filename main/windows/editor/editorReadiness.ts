import type { ShellWindow } from '../../../shell';
import type { WindowContext } from '../windowContext';

/** After this time a command is sent even if the page hasn't reported itself. */
const patienceMs = 3000;

/**
 * Runs an action once the editor's page listens. Loading isn't enough, since the page fetches the
 * editor's code afterwards; it listens when it first reports whether there are unsaved changes.
 */
export function createEditorReadiness(
  { ipc }: Pick<WindowContext, 'ipc'>,
  editor: ShellWindow,
): (action: () => void) => void {
  let isListening = false;
  let waiting: (() => void)[] = [];

  function listens() {
    if (editor.isDestroyed()) return;
    isListening = true;
    const actions = waiting;
    waiting = [];
    for (const action of actions) action();
  }

  editor.page.on('navigated', () => {
    isListening = false;
  });
  editor.page.on('finished-load', () => {
    const timer = setTimeout(listens, patienceMs);
    editor.on('closed', () => clearTimeout(timer));
  });
  const stop = ipc.on('set-has-unsaved-changes', (sender) => {
    if (sender.id === editor.id) listens();
  });
  editor.on('closed', stop);

  return (action) => {
    if (isListening) action();
    else waiting.push(action);
  };
}
