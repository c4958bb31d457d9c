import type { Environment } from '../index';

/**
 * Under Wayland our windows go through its X server. The desktop itself then asks what may be
 * captured, and doesn't know of windows that are cut to a shape.
 */
export function isWayland({ XDG_SESSION_TYPE, WAYLAND_DISPLAY }: Environment): boolean {
  return XDG_SESSION_TYPE === 'wayland' || Boolean(WAYLAND_DISPLAY);
}
