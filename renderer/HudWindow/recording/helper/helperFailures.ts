import { getBridge } from '../../../../bridge/page';
import type { IpcResult } from '../../../../bridge/records/ipcResult';
import type {
  RecordingInterruption,
  StoredRecordingResult,
} from '../../../../bridge/records/recording';
import { say } from '../../../locales/say';

/** The user has been told why already. */
export class AlreadyToldError extends Error {}

/** Without the kind of error, which says nothing to a user. */
export const explainFailure = ({ error, message }: IpcResult) =>
  error?.replace(/^Error: /, '') || message;

export function expectSuccess(reply: IpcResult) {
  if (!reply.success) throw new Error(explainFailure(reply));
}

export interface HelperSurroundings {
  platform: NodeJS.Platform;
  showMessage(text: string): Promise<void>;
}

export function describeInterruption(reason: RecordingInterruption['reason']) {
  return reason === 'window-unavailable'
    ? say('launch.helper.windowUnavailable')
    : say('launch.helper.stopped');
}

/** The helper's last message, and the place of the file that it has left behind. */
async function describeRemains(reply: IpcResult): Promise<string> {
  const { diagnostics } = await getBridge().getLastNativeCaptureDiagnostics();
  const { error = explainFailure(reply), outputPath, fileSizeBytes } = diagnostics ?? {};
  const isLeft = outputPath && fileSizeBytes;
  const savedFile = isLeft && say('launch.helper.savedFile', { path: outputPath });
  return [error, savedFile].filter(Boolean).join('. ');
}

/**
 * Tells why a helper's recording is lost. A window that has gone before anything was recorded is
 * chosen anew instead.
 */
export async function explainLoss(
  reply: StoredRecordingResult,
  interruption: RecordingInterruption['reason'] | null,
  { platform, showMessage }: HelperSurroundings,
): Promise<StoredRecordingResult> {
  if (interruption === 'window-unavailable') {
    await showMessage(describeInterruption(interruption));
    await getBridge().openSourceSelector();
    throw new AlreadyToldError();
  }
  const unfinished =
    platform === 'darwin' ? say('launch.helper.macUnfinished') : say('launch.helper.unfinished');
  return {
    success: false,
    message: interruption ? describeInterruption(interruption) : unfinished,
    error: await describeRemains(reply),
  };
}
