import type { ShellWindow } from '../../../shell';
import type { ActiveMediaState } from '../../ground/activeMediaState';

interface ChosenDocument {
  /** The window whose page asks for it. */
  by: ShellWindow | null;
  videoPath: string;
  /** Two projects may share a video. */
  projectPath?: string;
  isNewRecording?: boolean;
  makeCurrent(): void | Promise<void>;
  /**
   * Called instead of `makeCurrent` when the editor already has the document open. There may be
   * news, such as a webcam recording.
   */
  takeNews?(): void | Promise<void>;
}

/**
 * Decides when a chosen document becomes the current one. While an editor is open the current
 * document is its own: its project path and approved files must stay until it gives them up.
 */
export interface DocumentChoice {
  /**
   * Calls `makeCurrent` at once when no editor is open, or when the editor itself chooses. What it has
   * open already stays as it is. Any other document waits, instead of an earlier one, until the editor
   * has agreed to open it.
   */
  chooseDocument(document: ChosenDocument): Promise<void>;
}

interface PendingDocument extends DocumentChoice {
  /** What waits until the editor gives up its own. */
  waitingDocument(): ChosenDocument | null;
  /** Makes the waiting document current; settles when it is. */
  applyChoice(): Promise<void>;
}

export function createDocumentChoice(
  findEditorWindow: () => ShellWindow | null,
  activeMedia: Pick<ActiveMediaState, 'currentProjectPath' | 'currentVideoPath'>,
): PendingDocument {
  let waiting: ChosenDocument | null = null;
  let applying = Promise.resolve();

  function isOpen({ projectPath, videoPath, takeNews }: ChosenDocument): boolean {
    const { currentProjectPath, currentVideoPath } = activeMedia;
    if (projectPath !== undefined) return projectPath === currentProjectPath;
    if (videoPath !== currentVideoPath) return false;
    // News of a recording are for its project, too. Who chooses the video itself wants a new edit.
    return takeNews !== undefined || currentProjectPath === null;
  }

  async function makeCurrent(document: ChosenDocument) {
    try {
      await document.makeCurrent();
    } catch (error) {
      console.error('[main] The chosen document could not be made current:', error);
    }
  }

  return {
    async chooseDocument(document) {
      const editor = findEditorWindow();
      if (!editor || editor.id === document.by?.id) {
        await document.makeCurrent();
        return;
      }
      waiting = isOpen(document) ? null : document;
      if (!waiting) await document.takeNews?.();
    },
    waitingDocument: () => waiting,
    applyChoice() {
      if (waiting) applying = makeCurrent(waiting);
      waiting = null;
      return applying;
    },
  };
}
