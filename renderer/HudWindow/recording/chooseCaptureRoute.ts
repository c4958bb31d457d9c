import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';
import { say } from '../../locales/say';

/** Who records: the launch bar itself, or a helper program of macOS or Windows. */
export type CaptureRoute = 'browser' | 'helper';

/** `notify` tells the user why the system's own way of recording isn't used. */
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
    notify(say('launch.helper.windowsUnavailable'));
  } catch {
    notify(say('launch.helper.windowsUnknown'));
  }
  return 'browser';
}
