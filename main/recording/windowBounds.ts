/*
 * Finds a window's rectangle by the means of the platform that the shell names. On Linux the
 * shell's own capture is asked first, and the programs `xwininfo` and `xprop` only when that gives
 * nothing. Their text is parsed into a rectangle, from which the shadow is then taken off.
 */
import type { CaptureSource } from '../../bridge/records/recording';
import type { Platform, Rect, Shell } from '../../shell';
import { type RunProgram, runProgram } from '../ground/runProgram';
import { windowHandleFromSourceId } from './captureTarget';
import { getMacWindowBounds } from './helpers/platforms/macWindows';
import { getWindowsWindowBounds } from './helpers/platforms/windowsDesktop';

const timeoutMs = 1500;

function numberAfter(label: string, output: string): number | null {
  // Case matters here: `Width` must not match the `Border width` that xwininfo also prints.
  const [, digits] = output.match(new RegExp(`${label}:\\s*(-?\\d+)`)) ?? [];
  return digits === undefined ? null : Number(digits);
}

export function parseXwininfoBounds(output: string): Rect | null {
  const x = numberAfter('Absolute upper-left X', output);
  const y = numberAfter('Absolute upper-left Y', output);
  const width = numberAfter('Width', output);
  const height = numberAfter('Height', output);
  return x === null || y === null || width === null || height === null
    ? null
    : { x, y, width, height };
}

/** Browsers and GNOME's programs draw a shadow within their windows, which isn't recorded. */
function withoutShadow(bounds: Rect, xpropOutput: string): Rect {
  const [, extents = ''] = xpropOutput.match(/_GTK_FRAME_EXTENTS\(CARDINAL\) = (.*)/) ?? [];
  // The order is left, right, top, bottom: with `26, 26, 23, 29`, a window of 800 × 600 at 100,
  // 100 becomes 748 × 548 at 126, 123. Without the property the text is empty, which `Number`
  // turns into 0, so nothing is taken off.
  const [left = 0, right = 0, top = 0, bottom = 0] = extents.split(', ').map(Number);
  return {
    x: bounds.x + left,
    y: bounds.y + top,
    width: bounds.width - left - right,
    height: bounds.height - top - bottom,
  };
}

/** In pixels of the X screen; null when the window is gone. */
export async function getLinuxWindowBounds(
  source: Pick<CaptureSource, 'id' | 'name' | 'windowTitle'>,
  run: RunProgram = runProgram,
): Promise<Rect | null> {
  // Both programs must succeed: if either fails, this answers null, and the caller goes on to its
  // next way of asking.
  async function ask(...args: string[]): Promise<Rect | null> {
    try {
      const [output, shadow] = await Promise.all([
        run('xwininfo', args, { timeoutMs }),
        run('xprop', [...args, '_GTK_FRAME_EXTENTS'], { timeoutMs }),
      ]);
      const whole = parseXwininfoBounds(output);
      const bounds = whole && withoutShadow(whole, shadow);
      return bounds && bounds.width > 0 && bounds.height > 0 ? bounds : null;
    } catch {
      return null;
    }
  }
  const handle = windowHandleFromSourceId(source.id);
  const title = (source.windowTitle ?? source.name ?? '').trim();
  // The handle goes first, since several windows can share a title.
  return (
    (handle !== null && (await ask('-id', String(handle)))) ||
    (title !== '' && (await ask('-name', title))) ||
    null
  );
}

/** How each platform tells where a window is; null when it is gone. */
const readers: Record<Platform, (shell: Shell, source: CaptureSource) => Promise<Rect | null>> = {
  async linux({ capture }, source) {
    const handle = windowHandleFromSourceId(source.id);
    return (handle && (await capture.findWindow(handle))) || getLinuxWindowBounds(source);
  },
  darwin: getMacWindowBounds,
  win32: getWindowsWindowBounds,
};

export function readWindowBounds(shell: Shell, source: CaptureSource): Promise<Rect | null> {
  return readers[shell.platform](shell, source);
}
