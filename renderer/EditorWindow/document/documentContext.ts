import type { ProjectFile } from '../../project/projectFile';
import type { EditorStores } from './editorStores';
import type { EditorHistory } from './history/editorHistory';

interface ToastOptions {
  id?: string;
  description?: string;
  /** Milliseconds. */
  duration?: number;
  /** Adds a button that closes a message which doesn't disappear by itself. */
  closeButton?: boolean;
  action?: { label: string; onClick(): void };
}

/** How the editor tells the user something; `toast` of the interface kit in the program. */
export type Notify = Record<
  'success' | 'error' | 'info' | 'warning',
  (message: string, options?: ToastOptions) => unknown
> & {
  /** Removes a message that isn't true any more. */
  dismiss?(id: string): unknown;
};

/** What the parts of the document controller work with. */
export interface DocumentContext {
  readonly stores: EditorStores;
  readonly history: EditorHistory;
  readonly notify: Notify;
  /** The document as a save would write it; null while no source is open. */
  readSnapshot(): ProjectFile | null;
  /**
   * Changes with every opened document, so that an answer which arrives late can tell that it
   * belongs to another one.
   */
  getDocumentId(): number;
}
