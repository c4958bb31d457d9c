import type { ShellWindow } from '../../shell';

export interface ChosenDocument {
  /** The window whose page asks for it. */
  by: ShellWindow | null;
  videoPath: string | null;
  makeCurrent(): void | Promise<void>;
}

/**
 * Decides when a chosen document becomes the current one. While an editor is open the current
 * document is its own: its project path and approved files must stay until it gives them up.
 */
export interface DocumentChoice {
  /**
   * Calls `makeCurrent` at once when no editor is open, when the editor itself chooses, or when its
   * own video only gets news, such as a webcam recording that was stored later. Any other document
   * waits, instead of an earlier one, until the editor has agreed to open it.
   */
  chooseDocument(document: ChosenDocument): Promise<void>;
}

export interface PendingDocument extends DocumentChoice {
  /** What waits until the editor gives up its own. */
  waitingDocument(): ChosenDocument | null;
  /** Makes the waiting document current. */
  applyChoice(): Promise<void>;
}

export function createDocumentChoice(
  findEditorWindow: () => ShellWindow | null,
  getCurrentVideoPath: () => string | null,
): PendingDocument {
  let waiting: ChosenDocument | null = null;

  function mustWait({ by, videoPath }: ChosenDocument): boolean {
    const editor = findEditorWindow();
    const isOwnVideo = videoPath !== null && videoPath === getCurrentVideoPath();
    return editor !== null && editor.id !== by?.id && !isOwnVideo;
  }

  return {
    async chooseDocument(document) {
      if (mustWait(document)) {
        waiting = document;
        return;
      }
      await document.makeCurrent();
    },
    waitingDocument: () => waiting,
    async applyChoice() {
      const document = waiting;
      waiting = null;
      try {
        await document?.makeCurrent();
      } catch (error) {
        console.error('[main] The chosen document could not be made current:', error);
      }
    },
  };
}
