import type { RequestChannel, RequestReply } from '../../bridge/channels';
import type { MainContext } from './context';

/**
 * What pages hear from features that are not there yet. Whoever builds one removes its lines here;
 * until then a channel that has an owner is his.
 */
type Answers = { [C in RequestChannel]?: RequestReply<C> };

const noNativeExport = { success: false, error: 'Native export is not available' } as const;
const answers: Answers = {
  'native-static-layout-export': noNativeExport,
  'native-static-layout-export-cancel': { success: true },
};

/** Comes after every other registration. */
export function registerUnavailableIpc({ ipc }: MainContext) {
  for (const [channel, answer] of Object.entries(answers)) {
    try {
      ipc.handle(channel as RequestChannel, () => answer as never);
    } catch {
      console.warn(`'${channel}' has an owner now: remove it from unavailable.ts`);
    }
  }
}
