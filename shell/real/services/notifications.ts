/*
 * Shows a notification over the session bus and answers a function that withdraws it, or null when
 * that fails. Each notification has its own connection, which stays open for its signals until
 * that function is called.
 */
import type { Environment, ShellNotifications } from '../../index';
import { openSessionBus } from './sessionBus';

const service = 'org.freedesktop.Notifications';
const target = {
  destination: service,
  path: '/org/freedesktop/Notifications',
  interface: service,
};

/** A click on the notification itself, not on a button. */
const clicked = 'default';
const never = 0;

/** Notifications of the desktop: shown at the edge of the screen and kept in its list. */
export function createNotifications(applicationName: string, env: Environment): ShellNotifications {
  return {
    async show({ title, text, iconPath = '', onClick, onDismissed }) {
      const bus = await openSessionBus(env);
      if (!bus) return null;
      try {
        // Watching starts before the call, so that no early signal is missed.
        await bus.watch(`type='signal',interface='${service}'`);
        // The first 0 replaces no earlier notification; the actions are pairs of key and label.
        const id = await bus.invoke<number>({
          ...target,
          member: 'Notify',
          signature: 'susssasa{sv}i',
          body: [applicationName, 0, iconPath, title, text, [clicked, title], [], never],
        });
        bus.connection.on('message', ({ member, body }) => {
          // Signals about other notifications arrive here too; the id comes first in their body.
          if ((body as unknown[] | undefined)?.[0] !== id) return;
          if (member === 'ActionInvoked') onClick();
          if (member === 'NotificationClosed') onDismissed();
        });
        return async () => {
          const close = { ...target, member: 'CloseNotification', signature: 'u', body: [id] };
          // A failed call is ignored so that the connection is still closed.
          await bus.invoke(close).catch(() => {});
          await bus.close();
        };
      } catch {
        await bus.close();
        return null;
      }
    },
  };
}
