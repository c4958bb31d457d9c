/*
 * Shares one watch on the sound server among the added windows, from the first one until the last
 * has closed.
 */
import type { Environment, ShellWindow } from '../../../index';
import { watchSoundServer } from './watchSoundServer';

/** Tells windows when microphones may have come or gone. */
export function createSoundFollowers(env: Environment, tell: (window: ShellWindow) => void) {
  const windows = new Set<ShellWindow>();
  let endWatch: (() => void) | null = null;

  function close(): void {
    endWatch?.();
    endWatch = null;
  }

  return {
    add(window: ShellWindow): void {
      if (windows.has(window)) return;
      windows.add(window);
      window.on('closed', () => {
        windows.delete(window);
        if (windows.size === 0) close();
      });
      endWatch ??= watchSoundServer(env, (change) => {
        // `null` counts too, as earlier changes are unknown; "on source #3" matches, but "on
        // source-output #3", a mere recording, doesn't.
        if (!change || /'(new|remove)' on source #/.test(change)) windows.forEach(tell);
      });
    },
    close,
  };
}
