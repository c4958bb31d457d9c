import type { IpcResult } from '../../bridge/records/ipcResult';

/** FFmpeg and Node.js say it in different words. */
const diskIsFull = /ENOSPC|EDQUOT|no space left on device|disk quota exceeded/i;
const isReadOnly = /EACCES|EPERM|EROFS/;

/** What the user can do about a failure; empty when only the technical text tells more. */
export function adviseOnFailure(error: unknown): string {
  const text = String(error);
  if (diskIsFull.test(text)) return 'The disk is full. Free some space and try again.';
  if (isReadOnly.test(text)) return 'That folder can’t be written to. Choose another one.';
  return '';
}

/** Pages get a reply whatever happens. */
export async function answer<Fields extends object>(
  work: () => Promise<Fields>,
): Promise<IpcResult<Fields>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    const text = diskIsFull.test(String(error))
      ? `Error: ${adviseOnFailure(error)}`
      : String(error);
    return { success: false, error: text } as IpcResult<Fields>;
  }
}
