import type { ShellWindow } from '../../../shell';
import { pageAddress } from '../../ground/pageAddress';
import { recoverFromCrashes } from '../crashRecovery';
import { createWindowSlot } from '../liveWindow';
import { loadPage } from '../loadPage';
import type { Quit } from '../quit';
import type { WindowContext } from '../windowContext';
import {
  applyContentProtection,
  createHudOverlaySettings,
  type HudOverlaySettings,
} from './hudCaptureProtection';
import { createHudLayout, type HudLayout, isMousePassthroughSupported } from './hudLayout';

const revealAfterLoadMs = 1800;
const revealAfterReadyMs = 500;

/** The launch bar's window. */
export interface HudWindow extends HudLayout, HudOverlaySettings {
  getHudWindow(): ShellWindow | null;
  createHudOverlayWindow(): ShellWindow;
  /** Hides the launch bar from captures if the user wants that; answers whether he does. */
  applyHudCaptureProtection(): boolean;
  /** Brings the launch bar to the front without changing what it shows. */
  presentHud(hud: ShellWindow): void;
  /** The same for a user who has just called for it: he may go on with the keyboard. */
  focusHud(hud: ShellWindow): void;
  /** Makes room for the editor, unless the launch bar is needed. */
  hideHud(): void;
  /**
   * Something is recorded, or is about to be, which only the launch bar can pause and stop. It comes into
   * view, and only the user himself can hide it until it isn't needed any more.
   */
  keepHudInView(isNeeded: boolean): void;
  isHudNeeded(): boolean;
  /**
   * To be called when a page begins something that only this page can complete. The launch bar's is
   * not replaced by a new one from then on.
   */
  keepHud(asker: ShellWindow): void;
  /** False from the first recording on, too: the page may be counting down, or still saving it. */
  isHudReplaceable(): boolean;
}

export function createHudWindow(context: WindowContext, quit: Quit): HudWindow {
  const { shell, ipc } = context;
  const { platform, windows, screens, env } = shell;
  const slot = createWindowSlot();
  const settings = createHudOverlaySettings(context);
  const layout = createHudLayout(context, slot.get);
  let isKept = false;
  let isNeeded = false;
  /** The launch bar that has yet to show itself for the first time. */
  let unrevealed: ShellWindow | null = null;

  function applyHudCaptureProtection(): boolean {
    const isHidden = settings.isHudHiddenFromCapture();
    const hud = slot.get();
    if (hud) applyContentProtection(hud, isHidden);
    return isHidden;
  }

  function presentHud(hud: ShellWindow) {
    if (hud.isMinimized()) hud.restore();
    hud.showInactive();
    hud.raise();
  }

  function focusHud(hud: ShellWindow) {
    if (platform === 'win32') {
      presentHud(hud);
      layout.refreshHudMousePassthrough();
      return;
    }
    if (hud.isMinimized()) hud.restore();
    hud.show();
    hud.raise();
  }

  function reveal(hud: ShellWindow) {
    applyHudCaptureProtection();
    focusHud(hud);
    applyHudCaptureProtection();
  }

  function createHudOverlayWindow(): ShellWindow {
    const startedAt = performance.now();
    const elapsed = () => `${Math.round(performance.now() - startedAt)}ms`;
    layout.resetHudLayout();
    isKept = layout.isRecording();
    isNeeded = false;
    const hud = windows.create({
      bounds: layout.hudWindowBounds(),
      title: 'Quillary',
      frame: false,
      transparent: true,
      backgroundColor: '#00000000',
      resizable: false,
      shadow: false,
      alwaysOnTop: 'screen-saver',
      allWorkspaces: platform !== 'win32',
      skipTaskbar: platform !== 'win32',
      focusable: platform === 'win32' || 'by-click',
      bridge: true,
    });
    slot.set(hud);
    hud.on('show', () => {
      ipc.send(hud, 'hud-overlay-shown');
      applyHudCaptureProtection();
    });
    applyHudCaptureProtection();
    if (isMousePassthroughSupported(platform)) {
      layout.setHudMousePassthrough(!layout.isRecording());
    }
    hud.on('focus', layout.refreshHudMousePassthrough);
    hud.on('blur', () => {
      if (layout.isRecording()) hud.setFocusable(false);
    });
    // Closing the launch bar while it records would lose the recording, so it is finished and saved
    // instead.
    hud.onCloseRequest((request) => {
      if (!layout.isRecording() || quit.isQuittingBySignal()) return;
      request.preventDefault();
      quit.abandonQuit();
      ipc.send(hud, 'stop-recording-from-tray');
    });
    recoverFromCrashes(shell, hud, layout.isRecording);
    hud.page.on('crashed', () => {
      // It offers what it has recorded once it is loaded again.
      if (isNeeded) presentHud(hud);
    });

    unrevealed = hud;
    function revealOnce() {
      if (hud.isDestroyed() || unrevealed !== hud) return;
      unrevealed = null;
      reveal(hud);
    }
    const endings = [
      ipc.on('hud-overlay-renderer-ready', (sender) => {
        if (sender.id !== hud.id) return;
        console.log(`[PERF:MAIN] HUD Window: renderer-ready in ${elapsed()}`);
        revealOnce();
      }),
      screens.onChanged(layout.relayoutHud),
    ];
    // A page that never reports itself ready must not leave the user without a launch bar.
    hud.page.on('finished-load', () => {
      console.log(`[PERF:MAIN] HUD Window: did-finish-load in ${elapsed()}`);
      ipc.send(hud, 'main-process-message', new Date().toLocaleString());
      setTimeout(revealOnce, revealAfterLoadMs);
    });
    hud.on('ready-to-show', () => setTimeout(revealOnce, revealAfterReadyMs));
    hud.on('closed', () => {
      for (const end of endings) end();
    });
    loadPage(hud, pageAddress(env, 'hud-overlay'));
    return hud;
  }

  return {
    ...settings,
    ...layout,
    getHudWindow: slot.get,
    createHudOverlayWindow,
    applyHudCaptureProtection,
    presentHud,
    focusHud,
    hideHud() {
      if (isNeeded) return;
      unrevealed = null;
      slot.get()?.hide();
    },
    keepHudInView(needed) {
      isNeeded = needed;
      const hud = slot.get();
      if (needed && hud) presentHud(hud);
    },
    isHudNeeded: () => isNeeded,
    keepHud(asker) {
      isKept ||= asker.id === slot.get()?.id;
    },
    isHudReplaceable: () => !isKept && !isNeeded,
    setHudRecordingLayout(recording) {
      isKept ||= recording;
      isNeeded = recording;
      layout.setHudRecordingLayout(recording);
      // The recorded program keeps the keyboard, also when the launch bar is clicked.
      slot.get()?.setFocusable(!recording);
      applyHudCaptureProtection();
    },
  };
}
