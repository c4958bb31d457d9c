import type { CaptureSource } from '../../bridge/records/recording';
import type { Rect, Shell } from '../../shell';
import type { MainContext } from '../context';
import { resolveSourceDisplay } from '../recording/captureTarget';
import { applyContentProtection } from '../windows/hud/hudCaptureProtection';
import { highlightPage, highlightRing } from './highlightPage';

const shownMs = 1700;
const margin = 6;

type ReadWindowBounds = (source: CaptureSource) => Promise<Rect | null>;

function displayArea({ platform, screens }: Shell, source: CaptureSource): Rect {
  const { displayId, bounds } = resolveSourceDisplay(source, screens.all(), screens.primary());
  if (platform !== 'darwin') return bounds;
  return (screens.all().find(({ id }) => id === displayId) ?? screens.primary()).workArea;
}

/** The X screen counts in physical pixels, windows are placed in device-independent ones. */
function toDip({ platform, screens }: Shell, { x, y, width, height }: Rect): Rect {
  const scale = platform === 'linux' ? screens.primary().scaleFactor : 1;
  return { x: x / scale, y: y / scale, width: width / scale, height: height / scale };
}

function surround({ x, y, width, height }: Rect, by: number): Rect {
  return {
    x: Math.round(x - by),
    y: Math.round(y - by),
    width: Math.max(1, Math.round(width + 2 * by)),
    height: Math.max(1, Math.round(height + 2 * by)),
  };
}

/** Draws a border round the chosen screen or window for a moment; answers whether it could. */
export async function showSourceHighlight(
  { shell, windows }: Pick<MainContext, 'shell' | 'windows'>,
  source: CaptureSource,
  readWindowBounds: ReadWindowBounds,
): Promise<boolean> {
  // The desktop asks for the source later, so there is nothing to highlight yet.
  if (shell.capture.asksUser) return false;
  const isWindow = source.id.startsWith('window:');
  const windowBounds = isWindow ? await readWindowBounds(source) : null;
  if (isWindow && !windowBounds) {
    console.warn(
      'Unable to resolve selected window bounds for highlight',
      source.id,
      shell.platform,
    );
    return false;
  }
  const area = windowBounds ? toDip(shell, windowBounds) : displayArea(shell, source);
  // A border outside of a screen wouldn't be seen, so it lies inside.
  const isFlush = !isWindow;
  const isBlended = shell.platform !== 'linux';
  const bounds = surround(area, isFlush ? 0 : margin);
  const highlight = shell.windows.create({
    bounds,
    frame: false,
    transparent: true,
    shadow: false,
    resizable: false,
    focusable: false,
    skipTaskbar: true,
    alwaysOnTop: 'screen-saver',
    allWorkspaces: shell.platform === 'darwin',
    clickThrough: true,
    bridge: false,
  });
  // A recording may begin while it is still shown.
  applyContentProtection(highlight, true);
  if (!isBlended) highlight.setShape(highlightRing(bounds, isFlush ? 0 : 10));
  let timer: NodeJS.Timeout | undefined;
  highlight.on('closed', () => {
    clearTimeout(timer);
    windows.refreshHudMousePassthrough();
  });
  const isPainted = new Promise<void>((resolve) => {
    highlight.on('ready-to-show', resolve);
    highlight.on('closed', resolve);
  });
  try {
    await highlight.page.loadInline(highlightPage({ isFlush, isBlended }));
    await isPainted;
  } catch (error) {
    highlight.destroy();
    throw error;
  }
  if (highlight.isDestroyed()) return false;
  highlight.showInactive();
  timer = setTimeout(() => highlight.destroy(), shownMs);
  windows.refreshHudMousePassthrough();
  return true;
}
