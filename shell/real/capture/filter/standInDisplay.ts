import { randomInt } from 'node:crypto';
import { accessSync, constants } from 'node:fs';

/** Clients find a local display ":N" only by a socket of that number here. */
export const socketFolder = '/tmp/.X11-unix';

/** X servers take the lowest free numbers. */
export const firstStandInNumber = 600;
/** So many that nobody can guess which one it will be, or take them all. */
const standInNumbers = 2 ** 30;

/**
 * A name for the stand-in display, or null where none can be made. It is chosen before anyone
 * listens there: the browser has to be started with it, and shall not wait.
 */
export function chooseStandInDisplay(): string | null {
  try {
    accessSync(socketFolder, constants.W_OK);
  } catch {
    return null;
  }
  return `:${firstStandInNumber + randomInt(standInNumbers)}`;
}
