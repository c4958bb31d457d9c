import type { Environment } from '../../index';
import { NoPortalError } from '../../page/captureRefusals';
import { openSessionBus } from '../services/sessionBus';

/** Under Wayland programs get the screen only from the desktop's portal; rejects without one. */
export async function checkPortal(env: Environment): Promise<void> {
  const bus = await openSessionBus(env);
  try {
    const version = await bus?.invoke<number>({
      destination: 'org.freedesktop.portal.Desktop',
      path: '/org/freedesktop/portal/desktop',
      interface: 'org.freedesktop.DBus.Properties',
      member: 'Get',
      signature: 'ss',
      body: ['org.freedesktop.portal.ScreenCast', 'version'],
    });
    if (version) return;
  } catch {
    // The error is thrown below, with a text for the user.
  } finally {
    await bus?.close();
  }
  throw new NoPortalError(
    'This desktop lets no program record the screen. Install the package xdg-desktop-portal and the one for your desktop, such as xdg-desktop-portal-gnome, and log in again.',
  );
}
