import { setTimeout as sleep } from 'node:timers/promises';
import type { X11Connection } from '../x11/connection';

const limitMs = 1000;
const pauseMs = 25;

/**
 * The browser tells of a capture in a strip over the screen, which would be in the picture. Closing
 * it ends the capture, so it is only hidden. Among the browser's windows it alone has no class.
 */
export async function hideSharingStrip(x11: X11Connection, browserPid: number): Promise<void> {
  const isStrip = async (window: number) => {
    const [[pid], windowClass] = await Promise.all([
      x11.getNumbers(window, '_NET_WM_PID'),
      x11.getProperty(window, 'WM_CLASS'),
    ]);
    return pid === browserPid && windowClass.length === 0;
  };
  for (const start = Date.now(); Date.now() - start < limitMs; await sleep(pauseMs)) {
    for (const window of await x11.getNumbers(x11.root, '_NET_CLIENT_LIST')) {
      if (!(await isStrip(window).catch(() => false))) continue;
      x11.tell('UnmapWindow', window);
      return;
    }
  }
}
