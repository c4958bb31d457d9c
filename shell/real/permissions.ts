import type { MediaAccessRequest, ShellPermissions, ShellWindow } from '../index';
import { layerChannels } from '../page/layerChannels';
import type { Channels } from './server/channels';

type DisplayCaptureRule = Parameters<ShellPermissions['setDisplayCaptureRule']>[0];

export interface Permissions extends ShellPermissions {
  mayUseMedia(window: ShellWindow): boolean;
}

/** The browser lets every page of ours through; the pages' own end asks here first. */
export function createPermissions(channels: Channels): Permissions {
  let mediaRule: (request: MediaAccessRequest) => boolean = () => false;
  let captureRule: DisplayCaptureRule = async () => null;

  function describe(window: ShellWindow) {
    const url = window.page.getUrl();
    return {
      window,
      // Frames inside a page have no channels, so they can't ask at all.
      isMainFrame: true,
      documentUrl: url,
      requestingUrl: url,
      securityOrigins: URL.canParse(url) ? [new URL(url).origin] : [],
    };
  }

  const mayUseMedia = (window: ShellWindow) =>
    mediaRule({ ...describe(window), permission: 'media' });

  channels.handle(layerChannels.mediaAccess, async (window, method, videoRequested) => {
    if (method !== 'getDisplayMedia') return mayUseMedia(window);
    const source = await captureRule({
      ...describe(window),
      videoRequested: videoRequested === true,
    });
    return source !== null;
  });

  return {
    mayUseMedia,
    setMediaAccessRule(rule) {
      mediaRule = rule;
    },
    setDisplayCaptureRule(rule) {
      captureRule = rule;
    },
    // Neither X11 nor PulseAudio asks anybody.
    getMediaAccessStatus: () => 'granted',
    askForMicrophone: async () => true,
    isTrustedAccessibilityClient: () => true,
  };
}
