import { getBridge } from '../../../bridge/page';
import { say } from '../../locales/say';

interface PermissionOptions {
  /** True when the launch bar has just opened, and the user hasn't started a recording yet. */
  startup?: boolean;
}

/**
 * Asks macOS for what a recording needs there, and tells the user what to do when it is missing.
 * True when recording may go on.
 */
export async function preparePermissions(
  { startup = false }: PermissionOptions,
  showMessage: (text: string) => Promise<void>,
): Promise<boolean> {
  const bridge = getBridge();
  if ((await bridge.getPlatform()) !== 'darwin') return true;

  const screen = await bridge.getScreenRecordingPermissionStatus();
  if (!screen.success || screen.status !== 'granted') {
    await bridge.openScreenRecordingPreferences();
    await showMessage(
      startup
        ? say('launch.permissions.screenRecordingNeeded')
        : say('launch.permissions.screenRecordingMissing'),
    );
    return false;
  }

  const accessibility = await bridge.getAccessibilityPermissionStatus();
  if (!accessibility.success) return false;
  if (accessibility.trusted) return true;
  const asked = await bridge.requestAccessibilityPermission();
  if (asked.success && asked.trusted) return true;
  await bridge.openAccessibilityPreferences();
  await showMessage(
    startup
      ? say('launch.permissions.accessibilityNeeded')
      : say('launch.permissions.accessibilityMissing'),
  );
  return false;
}
