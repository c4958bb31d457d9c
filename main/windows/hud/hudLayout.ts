/*
 * Decides where the launch bar's window lies and whether clicks go through it. Both depend on the
 * platform and on state kept here: recording, an open source list, the last passthrough value and
 * the last place given by the program. The window itself is fetched anew for each step, so calls
 * without one only update that state.
 */
import type { Platform, Rect, ShellWindow } from '../../../shell';
import { moveInside } from '../../../shell/moveInside';
import type { WindowContext } from '../windowContext';
import { computeHudBounds, findBarSize } from '../windowPlaces';

const passthroughRefreshMs = 50;

/** Whether a window can let clicks through and still learn where the pointer is. */
export function isMousePassthroughSupported(platform: Platform): boolean {
  return platform !== 'linux';
}

/** Place and mouse handling of the launch bar's window. */
export interface HudLayout {
  hudWindowBounds(): Rect;
  relayoutHud(): void;
  setHudMousePassthrough(passThrough: boolean): void;
  refreshHudMousePassthrough(): void;
  setHudRecordingLayout(recording: boolean): void;
  setHudSourceSelectionActive(active: boolean): void;
  /** Forgets what the page of the last launch bar asked for; a running recording stays known. */
  resetHudLayout(): void;
  isRecording(): boolean;
}

export function createHudLayout(
  { shell: { platform, screens } }: Pick<WindowContext, 'shell'>,
  getHudWindow: () => ShellWindow | null,
): HudLayout {
  const supportsPassthrough = isMousePassthroughSupported(platform);
  let isRecording = false;
  let isSourceSelectionActive = false;
  let passesMouseThrough = true;
  let pendingRefresh: NodeJS.Timeout | undefined;
  /**
   * The place where the program put the launch bar last. At any other place, the user has moved it.
   */
  let home: Rect | null = null;

  function hudWindowBounds(): Rect {
    const current = getHudWindow()?.getBounds();
    const { workArea } = current ? screens.matching(current) : screens.primary();
    const size = findBarSize(screens.all());
    // Only the position is compared, not the size. Before the first placement home is null, so
    // nothing counts as moved.
    const isMoved = current && home && (current.x !== home.x || current.y !== home.y);
    if (isMoved && !supportsPassthrough) {
      // A moved bar keeps its horizontal centre and lower edge when its size changes: 640 by 400
      // at 1700, 0 becomes 860 by 540 at 1590, -140, which moveInside then corrects. As home stays
      // unchanged, the bar still counts as moved next time.
      const x = Math.round(current.x + (current.width - size.width) / 2);
      const y = current.y + current.height - size.height;
      return moveInside({ x, y, ...size }, workArea);
    }
    home = computeHudBounds(workArea, supportsPassthrough, size);
    return home;
  }

  function relayoutHud() {
    const hud = getHudWindow();
    if (!hud) return;
    hud.setBounds(hudWindowBounds());
    if (hud.isVisible()) hud.raise();
  }

  function setHudMousePassthrough(passThrough: boolean) {
    // While the source list is open and nothing records, a request to take clicks is turned into
    // passing them through, and that forced value is what gets remembered.
    passesMouseThrough = (isSourceSelectionActive && !isRecording) || passThrough;
    clearTimeout(pendingRefresh);
    if (!supportsPassthrough) return;
    if (passesMouseThrough) getHudWindow()?.setClickThrough(true, { forwardMoves: true });
    else getHudWindow()?.setClickThrough(false);
  }

  return {
    hudWindowBounds,
    relayoutHud,
    setHudMousePassthrough,
    refreshHudMousePassthrough() {
      if (platform !== 'win32') return;
      getHudWindow()?.setClickThrough(false);
      clearTimeout(pendingRefresh);
      // The value is read when the timer fires, so a request made in between isn't undone. Another
      // refresh starts the 50 ms again.
      pendingRefresh = setTimeout(
        () => setHudMousePassthrough(passesMouseThrough),
        passthroughRefreshMs,
      );
    },
    setHudRecordingLayout(recording) {
      // Set before the passthrough call, which reads it.
      isRecording = recording;
      relayoutHud();
      setHudMousePassthrough(true);
    },
    setHudSourceSelectionActive(active) {
      isSourceSelectionActive = active;
      // The remembered value may be the forced true, so the page has to ask again before the bar
      // takes clicks.
      if (!active) setHudMousePassthrough(passesMouseThrough);
    },
    resetHudLayout() {
      isSourceSelectionActive = false;
      passesMouseThrough = !isRecording;
    },
    isRecording: () => isRecording,
  };
}
