import { isDeepStrictEqual } from 'node:util';
import type { Rect } from '../../index';
import { intersect, type Monitor } from '../x11/screens';
import type { PortalChoice } from './portalAnswers';

/**
 * Whether something at this place may be in the picture of what the user has chosen. Desktops can tell the
 * place of a screen in other units than X11: it is then none of these monitors, and nobody knows.
 */
export function mayShow(
  chosen: PortalChoice,
  place: Rect,
  monitors: Pick<Monitor, 'display'>[],
): boolean {
  if (chosen === 'window') return false;
  const shown = monitors.find(({ display: { bounds } }) => isDeepStrictEqual(bounds, chosen));
  if (!shown) return true;
  const { width, height } = intersect(shown.display.bounds, place);
  return width > 0 && height > 0;
}
