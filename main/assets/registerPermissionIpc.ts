/*
 * Opens web links for pages and, on macOS, reports on accessibility and screen recording access
 * and opens the settings panes for them. Other platforms count as having granted both, and there
 * the pane requests succeed without opening anything. Links and panes share `open`, which turns a
 * failure into a result.
 */
import type { IpcResult } from '../../bridge/records/ipcResult';
import type { MainContext } from '../context';
import { privacySettingsUrl } from '../ground/privacySettingsUrl';

export function registerPermissionIpc({ ipc, shell }: MainContext) {
  const { links, permissions } = shell;
  const isMac = shell.platform === 'darwin';

  async function open(url: string, failure: string): Promise<IpcResult> {
    try {
      await links.openExternal(url);
      return { success: true };
    } catch (error) {
      console.error(failure, error);
      return { success: false, error: String(error) };
    }
  }

  async function openSettingsPane(kind: string, name: string): Promise<IpcResult> {
    if (!isMac) return { success: true };
    return open(privacySettingsUrl(kind), `Failed to open ${name} preferences:`);
  }

  // `prompted` says that a prompt was requested, not that one appeared: it is true even if access
  // had been granted before.
  const askForAccessibility = (prompt: boolean) => ({
    success: true as const,
    trusted: !isMac || permissions.isTrustedAccessibilityClient(prompt),
    prompted: isMac && prompt,
  });

  ipc.handle('open-external-url', async (_, url) => {
    // `new URL` would throw on such text.
    if (!URL.canParse(url)) return { success: false, error: `Invalid URL: ${url}` };
    const { protocol, href } = new URL(url);
    return protocol === 'http:' || protocol === 'https:'
      ? open(href, 'Failed to open URL:')
      : { success: false, error: `Blocked non-HTTP URL: ${protocol}` };
  });

  ipc.handle('get-accessibility-permission-status', () => askForAccessibility(false));
  ipc.handle('request-accessibility-permission', () => askForAccessibility(true));

  ipc.handle('get-screen-recording-permission-status', () => {
    try {
      return {
        success: true,
        status: isMac ? permissions.getMediaAccessStatus('screen') : 'granted',
      };
    } catch (error) {
      console.error('Failed to get screen recording permission status:', error);
      return { success: false, status: 'unknown', error: String(error) };
    }
  });

  ipc.handle('open-screen-recording-preferences', () =>
    openSettingsPane('screen', 'Screen Recording'),
  );
  ipc.handle('open-accessibility-preferences', () =>
    openSettingsPane('accessibility', 'Accessibility'),
  );
}
