import type { IpcResult } from '../../bridge/records/ipcResult';

/** Node.js and FFmpeg say it in different words; null for every other failure. */
export function adviseOnFullDisk(error: unknown): string | null {
  const isFull = /ENOSPC|EDQUOT|no space left on device|disk quota exceeded/i.test(String(error));
  return isFull ? 'The disk is full. Free some space and try again.' : null;
}

/** Pages get a reply whatever happens. */
export async function answer<Fields extends object>(
  work: () => Promise<Fields>,
): Promise<IpcResult<Fields>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    const advice = adviseOnFullDisk(error);
    const text = advice ? `Error: ${advice}` : String(error);
    return { success: false, error: text } as IpcResult<Fields>;
  }
}
