/*
 * Finds out over the session bus what the desktop's portal can record, and turns a lack into an
 * error that tells the user about it. `checkPortal` judges the bits that `findSourceTypes` gets
 * through `askPortal`.
 */
import type { MessageBus } from 'dbus-native';
import type { Environment } from '../../index';
import { NoPortalError, NoWindowsError } from '../../page/captureRefusals';
import type { PreparedCapture } from '../../page/openDesktopStream';
import { openSessionBus } from '../services/sessionBus';

/** A bit of the portal's `AvailableSourceTypes`. */
const windows = 2;

const askPortal = (bus: MessageBus, property: string) =>
  bus.invoke<number>({
    destination: 'org.freedesktop.portal.Desktop',
    path: '/org/freedesktop/portal/desktop',
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    body: ['org.freedesktop.portal.ScreenCast', property],
  });

async function findSourceTypes(env: Environment): Promise<number> {
  const bus = await openSessionBus(env);
  try {
    // Without this `await` a failed call would get past the `catch`, and the bus would be closed
    // before its answer. No bus and a failed call both give 0, so the caller sees a desktop
    // without a portal.
    return bus ? await askPortal(bus, 'AvailableSourceTypes') : 0;
  } catch {
    return 0;
  } finally {
    await bus?.close();
  }
}

/** Under Wayland programs get the picture only from the desktop's portal; rejects when it has none. */
export async function checkPortal(
  env: Environment,
  surface: PreparedCapture['surface'],
): Promise<void> {
  const types = await findSourceTypes(env);
  if (!types) {
    throw new NoPortalError(
      'This desktop lets no program record the screen. Install the package xdg-desktop-portal and the one for your desktop, such as xdg-desktop-portal-gnome, and log in again.',
    );
  }
  // With types of 1 the `&` gives 0 and a window is refused; with 3 it gives 2 and passes.
  if (surface === 'window' && !(types & windows)) {
    throw new NoWindowsError('This desktop lets programs record only the whole screen.');
  }
}
