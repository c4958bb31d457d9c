import { findBridge } from '../../../bridge/page';
import type { ExportSaveResult } from '../../../bridge/records/nativeExport';
import { say } from '../../locales/say';
import { describeError } from '../document/describeError';
import type { Notify } from '../document/documentContext';

/** Why the last export isn't there. */
export const FAILURE_TOAST_ID = 'export-failure';

/** The main process's answer for a file that was saved. */
export type SavedExport = Extract<ExportSaveResult, { success: true }>;

export async function revealExport(path: string, notify: Notify): Promise<void> {
  try {
    const reply = await findBridge().revealInFolder?.(path);
    if (reply?.success) return;
    const reason = reply?.error ?? reply?.message;
    notify.error(reason ? describeError(reason) : say('editor.messages.revealFailed'));
  } catch (error) {
    notify.error(say('editor.messages.revealFailed'), { description: describeError(error) });
  }
}

/** Tells where a finished film is, and leads to it. */
export function tellSaved({ path, lacksCaptions }: SavedExport, notify: Notify): void {
  notify.success(say('editor.messages.exportedTo', { path }), {
    action: {
      label: say('editor.actions.showInFolder'),
      onClick: () => void revealExport(path, notify),
    },
  });
  if (lacksCaptions) notify.warning(say('editor.messages.captionFilesFailed'));
}
