import type { IpcResult } from '../../bridge/records/ipcResult';
import type { ShellWindow } from '../../shell';
import type { DesktopText } from '../texts/say';
import { describeFileFailure } from './fileFailures';

type Failure = Extract<IpcResult, { success: false }>;

/**
 * Turns an error of a handler into a reply, so that the page always gets one. `failure` holds what
 * the user reads.
 */
export function answerErrors<Args extends unknown[], Reply>(
  handler: (sender: ShellWindow, ...args: Args) => Promise<Reply>,
  failure?: { message?: DesktopText; log: string },
): (sender: ShellWindow, ...args: Args) => Promise<Reply | Failure> {
  return async (sender, ...args) => {
    try {
      return await handler(sender, ...args);
    } catch (error) {
      if (failure) console.error(failure.log, error);
      return {
        success: false,
        error: String(error),
        ...(failure?.message !== undefined && {
          message: describeFileFailure(failure.message, error),
        }),
      };
    }
  };
}
