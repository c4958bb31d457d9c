import type { IpcResult } from '../../bridge/records/ipcResult';
import { adviseOnFullDisk } from '../ground/fileFailures';

/** Turns an error into a reply, so that the page always gets one. */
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
