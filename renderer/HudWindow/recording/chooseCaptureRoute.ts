import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';

/** Who records: the launch bar itself, or a helper program of macOS or Windows. */
export type CaptureRoute = 'browser' | 'helper';

/** `notify` tells the user why his system's own way isn't taken. */
export async function chooseCaptureRoute(
  platform: NodeJS.Platform,
  { id }: CaptureSource,
  notify: (text: string) => void,
): Promise<CaptureRoute> {
  const isKnownToHelpers = id.startsWith('screen:') || id.startsWith('window:');
  if (!isKnownToHelpers || platform === 'linux') return 'browser';
  if (platform === 'darwin') return 'helper';
  try {
    const { available } = await getBridge().isNativeWindowsCaptureAvailable();
    if (available) return 'helper';
    notify('Native Windows capture is unavailable. Falling back to browser capture.');
  } catch {
    notify('Unable to check native Windows capture. Falling back to browser capture.');
  }
  return 'browser';
}
