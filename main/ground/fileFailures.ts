import { fullDiskAdvice } from '../../bridge/exportFailures';
import { type DesktopText, say } from '../texts/say';
import { UnreachableFolderError } from './folderReach';

/**
 * Advice for a full disk, which Node.js and FFmpeg report in different words; null for every other
 * failure. The texts that are searched are English.
 */
export function adviseOnFullDisk(error: unknown): DesktopText | null {
  const isFull = /ENOSPC|EDQUOT|no space left on device|disk quota exceeded/i.test(String(error));
  return isFull ? fullDiskAdvice : null;
}

/** What to do about a file that can't be read or written; null where the user can't help it. */
export function adviseOnFile(error: unknown): DesktopText | null {
  const text = String(error);
  const isRefused = /EACCES|EPERM|EROFS/.test(text);
  return (
    (error instanceof UnreachableFolderError
      ? 'Its folder is out of reach. Is its disk connected?'
      : null) ??
    adviseOnFullDisk(error) ??
    (isRefused ? 'Its folder can’t be written to. Choose another one.' : null) ??
    (text.includes('ENAMETOOLONG') ? 'The name is too long.' : null)
  );
}

/** What went wrong and, where the user can help it, what to do. */
export function describeFileFailure(failure: DesktopText, error: unknown): string {
  const whatFailed = say(failure);
  const advice = adviseOnFile(error);
  return advice ? `${whatFailed}. ${say(advice)}` : whatFailed;
}
