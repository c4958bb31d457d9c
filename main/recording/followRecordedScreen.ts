import type { Shell, Unsubscribe } from '../../shell';
import type { ActiveMediaState } from '../ground/activeMediaState';
import { resolveCaptureTarget } from './captureTarget';

/** Tells each time that the screen which is recorded now is unplugged (true), or isn’t missed any more. */
export function followRecordedScreen(
  { platform, capture, screens }: Pick<Shell, 'platform' | 'capture' | 'screens'>,
  { selectedSource }: Pick<ActiveMediaState, 'selectedSource'>,
  tell: (isLost: boolean) => void,
): Unsubscribe {
  // Elsewhere the recording ends with its screen, or only the desktop knows which one it is.
  if (platform !== 'linux' || capture.asksUser) return () => {};
  const source = selectedSource ?? { id: '' };
  const target = resolveCaptureTarget(source, screens.all(), screens.primary());
  if (target.kind !== 'display') return () => {};
  let wasThere = true;
  const follow = (isThere: boolean) => {
    if (isThere !== wasThere) tell(!isThere);
    wasThere = isThere;
  };
  const look = () => follow(screens.all().some(({ id }) => id === target.displayId));
  const stop = screens.onChanged(look);
  look();
  return () => {
    stop();
    follow(true);
  };
}
