import type { CaptureSource } from '../../bridge/records/recording';
import type { Platform, Rect, Shell } from '../../shell';
import { type RunProgram, runProgram } from '../ground/runProgram';
import { windowHandleFromSourceId } from './captureTarget';
import { raiseMacWindow } from './helpers/platforms/macWindows';
import { bringWindowsWindowToFront } from './helpers/platforms/windowsDesktop';

const timeoutMs = 1500;

type Raise = (
  shell: Shell,
  source: CaptureSource,
  handle: number,
  run: RunProgram,
) => Promise<Rect | null>;

const raise: Record<Platform, Raise> = {
  async linux(_, __, handle, run) {
    await run('wmctrl', ['-i', '-a', `0x${handle.toString(16)}`], { timeoutMs });
    return null;
  },
  darwin: (shell, source, _, run) => raiseMacWindow(shell, source, run),
  async win32(_, __, handle, run) {
    await bringWindowsWindowToFront(handle, run);
    return null;
  },
};

/**
 * Brings the window that shall be recorded to the front; what can't be raised stays where it is.
 * Answers where the window is when the system tells that at once.
 */
export async function raiseCaptureWindow(
  shell: Shell,
  source: CaptureSource,
  run: RunProgram = runProgram,
): Promise<Rect | null> {
  const handle = windowHandleFromSourceId(source.id);
  if (handle === null) return null;
  try {
    return await raise[shell.platform](shell, source, handle, run);
  } catch {
    // The window is closed, or the desktop has no window manager that could be asked.
    return null;
  }
}
