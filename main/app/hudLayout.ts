/*
 * Keeps what is known about the launch bar's layout in a few flags and applies it to the window,
 * if there is one. Where clicks can pass through, the window fills the work area and only its
 * click-through changes; elsewhere the window itself grows and shrinks. The flags outlive the
 * window, which is looked up anew for each step.
 */
import type { Rect, ShellWindow } from '../../shell';
import type { WindowContext } from './context';
import { computeHudBounds, isMousePassthroughSupported, resizeHudInPlace } from './hudGeometry';
import type { UpdateToastWindow } from './updateToastWindow';

const passthroughRefreshMs = 50;

/** Size, place and mouse handling of the launch bar's window. */
export interface HudLayout {
  hudWindowBounds(): Rect;
  relayoutHud(): void;
  setHudFallbackExpanded(expanded: boolean): void;
  setHudMousePassthrough(passThrough: boolean): void;
  isHudMousePassthrough(): boolean;
  refreshHudMousePassthrough(): void;
  setHudRecordingLayout(recording: boolean): void;
  setHudSourceSelectionActive(active: boolean): void;
  setHudWebcamPreviewVisible(visible: boolean): void;
  /** Forgets what the page of the last launch bar asked for; a running recording stays known. */
  resetHudLayout(): void;
  isRecording(): boolean;
}

export function createHudLayout(
  { shell: { platform, screens } }: Pick<WindowContext, 'shell'>,
  getHudWindow: () => ShellWindow | null,
  toast: Pick<UpdateToastWindow, 'placeUpdateToast'>,
): HudLayout {
  const supportsPassthrough = isMousePassthroughSupported(platform);
  let isRecording = false;
  let isExpanded = false;
  let isWebcamPreviewVisible = false;
  let isSourceSelectionActive = false;
  let passesMouseThrough = true;
  let pendingRefresh: NodeJS.Timeout | undefined;

  function workArea(): Rect {
    const hud = getHudWindow();
    return (hud ? screens.matching(hud.getBounds()) : screens.primary()).workArea;
  }

  // `isExpanded` stays false throughout a recording, so then only the webcam preview can make the
  // bar tall.
  const hudWindowBounds = () =>
    computeHudBounds(
      workArea(),
      supportsPassthrough,
      isExpanded || (isRecording && isWebcamPreviewVisible),
    );

  function place(bounds: Rect) {
    const hud = getHudWindow();
    if (!hud) return;
    hud.setBounds(bounds);
    toast.placeUpdateToast();
    if (hud.isVisible()) hud.raise();
  }

  const relayoutHud = () => place(hudWindowBounds());

  function setHudFallbackExpanded(expanded: boolean) {
    isExpanded = expanded && !isRecording;
    const hud = getHudWindow();
    if (isRecording || supportsPassthrough || !hud) return;
    // Not `hudWindowBounds`, which would centre the bar again. A bar at y 900 that grows from 160
    // to 540 moves to y 520, so its lower edge stays at 1060.
    place(resizeHudInPlace(hud.getBounds(), workArea(), expanded));
  }

  function setHudMousePassthrough(passThrough: boolean) {
    // While a source is being chosen outside a recording, even a request for `false` leaves this
    // true.
    passesMouseThrough = (isSourceSelectionActive && !isRecording) || passThrough;
    clearTimeout(pendingRefresh);
    const hud = getHudWindow();
    if (!hud) return;
    if (isRecording) {
      isExpanded = false;
      relayoutHud();
    }
    // Without click-through, a page that wants the mouse gets the expanded bar instead, and one
    // that lets it go the low bar.
    if (!supportsPassthrough) setHudFallbackExpanded(!passThrough);
    else if (passesMouseThrough) hud.setClickThrough(true, { forwardMoves: true });
    else hud.setClickThrough(false);
  }

  return {
    hudWindowBounds,
    relayoutHud,
    setHudFallbackExpanded,
    setHudMousePassthrough,
    isHudMousePassthrough: () => passesMouseThrough,
    // On Windows the window takes clicks for a moment, then the wanted state is set again. The
    // flag is left alone, so `isHudMousePassthrough` does not report the pause. Any call of
    // `setHudMousePassthrough` cancels the timer.
    refreshHudMousePassthrough() {
      if (platform !== 'win32') return;
      getHudWindow()?.setClickThrough(false);
      clearTimeout(pendingRefresh);
      pendingRefresh = setTimeout(
        () => setHudMousePassthrough(passesMouseThrough),
        passthroughRefreshMs,
      );
    },
    setHudRecordingLayout(recording) {
      // Must come first: the bounds and the mouse handling below both read it.
      isRecording = recording;
      isExpanded = false;
      relayoutHud();
      setHudMousePassthrough(true);
    },
    setHudSourceSelectionActive(active) {
      isSourceSelectionActive = active;
      if (active) {
        isExpanded = false;
        relayoutHud();
      } else setHudMousePassthrough(passesMouseThrough);
    },
    setHudWebcamPreviewVisible(visible) {
      if (visible === isWebcamPreviewVisible) return;
      isWebcamPreviewVisible = visible;
      // Outside a recording the preview has no effect on the bounds, so it is only remembered.
      if (isRecording) relayoutHud();
    },
    resetHudLayout() {
      isExpanded = false;
      isWebcamPreviewVisible = false;
      isSourceSelectionActive = false;
      // Only the flags change here; the window is not touched. During a recording the mouse counts
      // as caught until the page asks otherwise.
      passesMouseThrough = !isRecording;
    },
    isRecording: () => isRecording,
  };
}
