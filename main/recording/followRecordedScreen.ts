import type { Shell, Unsubscribe } from '../../shell';
import type { ActiveMediaState } from '../ground/activeMediaState';
import { resolveCaptureTarget } from './captureTarget';

/** Calls back each time that the screen which is recorded now is unplugged. */
export function followRecordedScreen(
  { platform, capture, screens }: Pick<Shell, 'platform' | 'capture' | 'screens'>,
  { selectedSource }: Pick<ActiveMediaState, 'selectedSource'>,
  onLost: () => void,
): Unsubscribe {
  // Elsewhere the recording ends with its screen, or only the desktop knows which one it is.
  if (platform !== 'linux' || capture.asksUser) return () => {};
  const source = selectedSource ?? { id: '' };
  const target = resolveCaptureTarget(source, screens.all(), screens.primary());
  if (target.kind !== 'display') return () => {};
  let wasThere = true;
  const look = () => {
    const isThere = screens.all().some(({ id }) => id === target.displayId);
    if (wasThere && !isThere) onLost();
    wasThere = isThere;
  };
  const stop = screens.onChanged(look);
  look();
  return stop;
}
