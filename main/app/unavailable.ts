import type { RequestChannel, RequestReply } from '../../bridge/channels';
import type { MainContext } from './context';

/**
 * What pages hear from features that are not there yet. Whoever builds one removes its lines here;
 * until then a channel that has an owner is his.
 */
type Answers = { [C in RequestChannel]?: RequestReply<C> };

const updates = (version: string): Answers => ({
  'install-downloaded-update': { success: false, message: 'No update is ready to install.' },
  'download-available-update': { success: false, message: 'No update is ready to download.' },
  'defer-downloaded-update': { success: false, message: 'No update reminder is ready yet.' },
  'dismiss-update-toast': { success: true },
  'skip-update-version': { success: false, message: 'No update is available to skip.' },
  'get-current-update-toast-payload': null,
  'get-update-status-summary': { status: 'idle', currentVersion: version, availableVersion: null },
  'get-experimental-updates-enabled': false,
  'set-experimental-updates-enabled': { success: false, enabled: false },
  'preview-update-toast': { success: false },
  'check-for-app-updates': { success: false, logPath: '' },
});

const noNativeExport = { success: false, error: 'Native export is not available' } as const;
const nativeExport: Answers = {
  'native-static-layout-export': noNativeExport,
  'native-static-layout-export-cancel': { success: true },
};

/** Comes after every other registration. */
export function registerUnavailableIpc({ ipc, shell }: MainContext) {
  const answers: Answers = {
    ...updates(shell.app.version),
    ...nativeExport,
  };
  for (const [channel, answer] of Object.entries(answers)) {
    try {
      ipc.handle(channel as RequestChannel, () => answer as never);
    } catch {
      console.warn(`'${channel}' has an owner now: remove it from unavailable.ts`);
    }
  }
}
