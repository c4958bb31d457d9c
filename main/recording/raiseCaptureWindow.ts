import type { CaptureSource } from '../../bridge/records/recording';
import type { Platform } from '../../shell';
import { windowHandleFromSourceId } from './captureTarget';
import { type RunProgram, runProgram } from './runProgram';

const timeoutMs = 1500;

/** Brings the window that shall be recorded to the front; what can't be raised stays where it is. */
export async function raiseCaptureWindow(
  platform: Platform,
  { id }: Pick<CaptureSource, 'id'>,
  run: RunProgram = runProgram,
): Promise<void> {
  const handle = windowHandleFromSourceId(id);
  if (platform !== 'linux' || handle === null) return;
  try {
    await run('wmctrl', ['-i', '-a', `0x${handle.toString(16)}`], { timeoutMs });
  } catch {
    // The window has gone, or the desktop has no window manager to ask.
  }
}
