import { spawn } from 'node:child_process';
import type { Environment, Unsubscribe } from '../../index';
import { openSessionBus } from './sessionBus';

/**
 * The shortest time after which a screen saver starts is a minute, and the mouse may have been used last
 * before a countdown.
 */
const resetMs = 40_000;

/** Keeps the display awake until the returned function is called. */
export function createPowerSaveBlocker(
  applicationName: string,
  env: Environment,
): (reason: string) => Unsubscribe {
  /** Answers how to end it, or null when the desktop doesn't take such wishes. */
  async function inhibit(reason: string): Promise<(() => void) | null> {
    const bus = await openSessionBus(env);
    if (!bus) return null;
    try {
      await bus.invoke({
        destination: 'org.freedesktop.ScreenSaver',
        path: '/org/freedesktop/ScreenSaver',
        interface: 'org.freedesktop.ScreenSaver',
        member: 'Inhibit',
        signature: 'ss',
        body: [applicationName, reason],
      });
      // The wish ends with the connection that it came by.
      return () => void bus.close();
    } catch {
      await bus.close();
      return null;
    }
  }

  function resetAgainAndAgain(): () => void {
    const reset = () => {
      const child = spawn('xdg-screensaver', ['reset'], {
        env: { ...process.env, ...env },
        stdio: 'ignore',
      });
      child.on('error', () => {});
    };
    // Not at once: it takes a dozen programs, and would cost a recording some of its first pictures.
    const timer = setInterval(reset, resetMs).unref();
    return () => clearInterval(timer);
  }

  return (reason) => {
    const release = inhibit(reason).then((end) => end ?? resetAgainAndAgain());
    return () => {
      release.then((end) => end());
    };
  };
}
