import { useEffect, useState } from 'react';
import { findBridge, getBridge } from '../../bridge/page';
import { showMessage } from './messages';
import { preparePermissions } from './recording/preparePermissions';

interface HudEnvironment {
  platform?: NodeJS.Platform;
  /** False where a window can't let clicks through; missing until answered. */
  hudOverlayMousePassthroughSupported?: boolean;
  /** The launch bar can be kept out of recordings of the screen. */
  supportsHudCaptureProtection?: boolean;
  appVersion?: string;
}

/** What the launch bar learns from the system, each as soon as it is answered. */
export function useHudSettings() {
  const [environment, setEnvironment] = useState<HudEnvironment>({});
  const [hideHudFromCapture, setHideHudFromCapture] = useState(true);

  // Asked once, when the bar opens.
  useEffect(() => {
    const bridge = findBridge();
    const learn = (news: HudEnvironment) => setEnvironment((known) => ({ ...known, ...news }));
    const ignore = () => {};
    bridge.getPlatform?.().then((platform) => learn({ platform }), ignore);
    bridge.getHudOverlayMousePassthroughSupported?.().then(({ success, supported }) => {
      if (success) learn({ hudOverlayMousePassthroughSupported: supported });
    }, ignore);
    bridge.getAppVersion?.().then((appVersion) => learn({ appVersion }), ignore);
    bridge.getHudOverlayCaptureProtection?.().then(({ success, supported, enabled }) => {
      if (!success) return;
      learn({ supportsHudCaptureProtection: supported });
      setHideHudFromCapture(enabled);
    }, ignore);
    preparePermissions({ startup: true }, showMessage).catch(ignore);
  }, []);

  async function toggleHudCaptureProtection(): Promise<void> {
    const wanted = !hideHudFromCapture;
    setHideHudFromCapture(wanted);
    const reply = await getBridge()
      .setHudOverlayCaptureProtection(wanted)
      .catch(() => null);
    setHideHudFromCapture(reply?.success ? reply.enabled : !wanted);
  }

  return {
    ...environment,
    hideHudFromCapture,
    toggleHudCaptureProtection,
    chooseRecordingsDirectory: () =>
      getBridge()
        .chooseRecordingsDirectory()
        .then(
          () => {},
          () => {},
        ),
  };
}
