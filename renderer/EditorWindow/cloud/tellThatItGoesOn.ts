import { say } from '../../locales/say';
import type { Notify } from '../document/documentContext';

/** Nobody waits any more for something that costs credits, and that the service does all the same. */
export function tellThatItGoesOn(notify: Notify): void {
  notify.info(say('cloud.goesOn'), { description: say('cloud.notPaidTwice') });
}
