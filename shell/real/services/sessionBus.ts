import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { MessageBus } from 'dbus-native';
import type { Environment } from '../../index';

const answerLimitMs = 5000;

function findAddress({ DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR }: Environment): string | null {
  if (DBUS_SESSION_BUS_ADDRESS) return DBUS_SESSION_BUS_ADDRESS;
  const socket = XDG_RUNTIME_DIR && join(XDG_RUNTIME_DIR, 'bus');
  return socket && existsSync(socket) ? `unix:path=${socket}` : null;
}

/**
 * A connection of its own to the desktop's message bus, or null where there is none. Whatever was
 * offered or held through it ends when it is closed.
 */
export async function openSessionBus(env: Environment): Promise<MessageBus | null> {
  const busAddress = findAddress(env);
  if (!busAddress) return null;
  try {
    // Most runs need it late or never.
    const { sessionBus } = await import('dbus-native');
    const bus = sessionBus({ busAddress, plainValues: true, timeout: answerLimitMs });
    // Calls that are under way fail by themselves.
    bus.connection.on('error', () => {});
    await bus.listNames();
    return bus;
  } catch {
    return null;
  }
}
