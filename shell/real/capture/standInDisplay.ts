import { randomInt } from 'node:crypto';
import { accessSync, constants, existsSync } from 'node:fs';
import { join } from 'node:path';

/** Clients find a local display ":N" only by a socket of that number here. */
export const socketFolder = '/tmp/.X11-unix';

/** X servers take the lowest free numbers. */
export const firstStandInNumber = 600;

/**
 * A free name for the stand-in display, or null where none can be made. It is chosen before anyone
 * listens there: the browser has to be started with it, and shall not wait.
 */
export function chooseStandInDisplay(): string | null {
  try {
    accessSync(socketFolder, constants.W_OK);
  } catch {
    return null;
  }
  for (;;) {
    const number = firstStandInNumber + randomInt(9000);
    if (!existsSync(join(socketFolder, `X${number}`))) return `:${number}`;
  }
}
