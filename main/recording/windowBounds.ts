import type { CaptureSource } from '../../bridge/records/recording';
import type { Platform, Rect, Shell } from '../../shell';
import { windowHandleFromSourceId } from './captureTarget';
import { getMacWindowBounds } from './helpers/macWindows';
import { getWindowsWindowBounds } from './helpers/windowsDesktop';
import { type RunProgram, runProgram } from './runProgram';

const timeoutMs = 1500;

function numberAfter(label: string, output: string): number | null {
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

/** In pixels of the X screen; null when the window is gone. */
export async function getLinuxWindowBounds(
  source: Pick<CaptureSource, 'id' | 'name' | 'windowTitle'>,
  run: RunProgram = runProgram,
): Promise<Rect | null> {
  async function ask(...args: string[]): Promise<Rect | null> {
    try {
      const bounds = parseXwininfoBounds(await run('xwininfo', args, { timeoutMs }));
      return bounds && bounds.width > 0 && bounds.height > 0 ? bounds : null;
    } catch {
      return null;
    }
  }
  const handle = windowHandleFromSourceId(source.id);
  const title = (source.windowTitle ?? source.name ?? '').trim();
  return (
    (handle !== null && (await ask('-id', String(handle)))) ||
    (title !== '' && (await ask('-name', title))) ||
    null
  );
}

/** How each platform tells where a window is; null when it is gone. */
const readers: Record<Platform, (shell: Shell, source: CaptureSource) => Promise<Rect | null>> = {
  linux: (_, source) => getLinuxWindowBounds(source),
  darwin: getMacWindowBounds,
  win32: getWindowsWindowBounds,
};

export function readWindowBounds(shell: Shell, source: CaptureSource): Promise<Rect | null> {
  return readers[shell.platform](shell, source);
}
