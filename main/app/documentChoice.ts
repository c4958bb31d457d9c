import type { ShellWindow } from '../../shell';

/**
 * Decides when a chosen document becomes the current one. While an editor is open the current
 * document is its own: its project path and approved files must stay until it gives them up.
 */
export interface DocumentChoice {
  /**
   * Runs `makeCurrent` at once when the editor itself chooses or none is open. Otherwise it waits,
   * instead of any earlier choice, until the editor has agreed to open another document.
   */
  chooseDocument(
    chooser: ShellWindow | null,
    makeCurrent: () => void | Promise<void>,
  ): Promise<void>;
}

export interface PendingDocument extends DocumentChoice {
  isWaiting(): boolean;
  /** Makes the waiting document current. */
  applyChoice(): Promise<void>;
}

export function createDocumentChoice(findEditorWindow: () => ShellWindow | null): PendingDocument {
  let waiting: (() => void | Promise<void>) | null = null;
  return {
    async chooseDocument(chooser, makeCurrent) {
      const editor = findEditorWindow();
      if (editor && editor.id !== chooser?.id) {
        waiting = makeCurrent;
        return;
      }
      waiting = null;
      await makeCurrent();
    },
    isWaiting: () => waiting !== null,
    async applyChoice() {
      const makeCurrent = waiting;
      waiting = null;
      await makeCurrent?.();
    },
  };
}
