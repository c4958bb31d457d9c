/*
 * Connects the permission checks to the shell, with one rule for media access and one for display
 * capture. Each turns the shell's request into the shape its check expects, and finds out anew for
 * each request whether the window is the HUD window and which addresses are trusted. An allowed
 * capture then gets its source from `chooseSource`.
 */
import type { ShellWindow } from '../../shell';
import { trustedRendererUrls } from '../ground/pageAddress';
import type { AppWindows } from './appWindows';
import { isDisplayMediaRequestAllowed, isMediaPermissionAllowed } from './mediaPermissionPolicy';
import type { WindowContext } from './windowContext';

const anySource = 'screen:linux-portal';

/** The launch bar's page alone may use microphone, camera and screen. */
export function applyPagePermissions({
  shell,
  windows,
  activeMedia,
}: Pick<WindowContext, 'shell' | 'activeMedia'> & { windows: AppWindows }): void {
  const { platform, env, permissions, screens, capture } = shell;
  const isHud = (window: ShellWindow | null) =>
    window !== null && window.id === windows.getHudWindow()?.id;

  permissions.setMediaAccessRule(({ window, documentUrl, ...request }) =>
    isMediaPermissionAllowed(
      { ...request, isTrustedCaptureWindow: isHud(window), currentDocumentUrl: documentUrl },
      trustedRendererUrls(env),
    ),
  );

  async function chooseSource() {
    const selectedId = activeMedia.selectedSource?.id;
    // Here `listSources` isn't called: the primary screen is named by an id built from its
    // display, so display 5 gives `screen:5:0`.
    if (platform === 'linux' && (!selectedId || selectedId === anySource)) {
      return { id: `screen:${screens.primary().id}:0`, name: 'Entire screen' };
    }
    const sources = await capture.listSources({ types: ['screen', 'window'] });
    // A selected source that is no longer listed gives way to the first one. An empty list gives
    // null, the same answer as a refusal.
    const source = sources.find(({ id }) => id === selectedId) ?? sources[0];
    return source ? { id: source.id, name: source.name } : null;
  }

  permissions.setDisplayCaptureRule(async (request) => {
    const isAllowed = isDisplayMediaRequestAllowed(
      {
        isTrustedCaptureWindow: isHud(request.window),
        isMainFrame: request.isMainFrame,
        currentDocumentUrl: request.documentUrl,
        securityOrigin: request.securityOrigins[0] ?? '',
        videoRequested: request.videoRequested,
      },
      trustedRendererUrls(env),
    );
    if (!isAllowed) return null;
    windows.applyHudCaptureProtection();
    try {
      // The `await` keeps a rejection inside this `try`; without it the caller would get the error
      // instead of null.
      return await chooseSource();
    } catch (error) {
      console.error('setDisplayMediaRequestHandler error:', error);
      return null;
    }
  });
}
