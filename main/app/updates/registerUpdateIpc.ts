/*
 * Connects the requests of the pages with one set of updates, which is also returned so that the
 * caller can drive it directly. The stored experimental setting decides the channel of the
 * service, once at the start and again after each successful change. Handlers turn loose page
 * input into strict values before they pass it on.
 */
import type { MainContext } from '../../context';
import { createUpdates, type Updates } from './createUpdates';
import { createUpdaterLog } from './updaterLog';
import { noUpdateService, previewUpdateService, type UpdateService } from './updateService';

const experimentalKey = 'experimentalUpdatesEnabled';

export function registerUpdateIpc(
  context: MainContext,
  service: UpdateService = noUpdateService,
): Updates {
  const { ipc, shell, appSettings } = context;
  const log = createUpdaterLog(context);
  const updates = createUpdates(context, log);
  const wantsExperimental = () => appSettings.readAppSetting(experimentalKey) === true;
  const chooseChannel = () => service.setChannel(wantsExperimental() ? 'beta' : 'latest');
  chooseChannel();

  ipc.handle('install-downloaded-update', updates.install);
  // Only a literal true asks for the restart after the download; a missing or other value just
  // downloads.
  ipc.handle('download-available-update', (_, installsThen) =>
    updates.download(installsThen === true),
  );
  ipc.handle('defer-downloaded-update', (_, delayMs) => updates.defer(delayMs));
  ipc.handle('dismiss-update-toast', updates.dismiss);
  ipc.handle('skip-update-version', updates.skip);
  ipc.handle('get-current-update-toast-payload', updates.getPayload);
  ipc.handle('get-update-status-summary', updates.getSummary);
  // No version is published anywhere that a check could find.
  ipc.handle('check-for-app-updates', () => ({ success: false, logPath: log.path }));
  ipc.handle('preview-update-toast', async () => {
    // The preview takes the same way as a real offer and differs in its flag and its service. The
    // reply waits until the offer has settled.
    await updates.offer({
      version: '9.9.9',
      isExperimental: shell.env.QUILLARY_DEV_PREVIEW_EXPERIMENTAL_UPDATE === '1',
      isPreview: true,
      service: previewUpdateService,
    });
    return { success: true };
  });

  ipc.handle('get-experimental-updates-enabled', wantsExperimental);
  ipc.handle('set-experimental-updates-enabled', (_, enabled) => {
    if (typeof enabled !== 'boolean') return { success: false, enabled: wantsExperimental() };
    try {
      // The setting is written first because chooseChannel reads it back.
      appSettings.writeAppSetting(experimentalKey, enabled);
      chooseChannel();
      log.write(`Experimental updates ${enabled ? 'enabled' : 'disabled'} by user.`);
      return { success: true, enabled };
    } catch (error) {
      console.error('Failed to update experimental updates preference:', error);
      // The stored value is read again, so the page learns what holds after the failure and not
      // what it asked for.
      return { success: false, enabled: wantsExperimental(), error: String(error) };
    }
  });
  return updates;
}
