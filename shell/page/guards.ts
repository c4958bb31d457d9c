import { keepBrowserShortcutsAway } from './browserShortcuts';
import { isWindowCut, post, request, subscribe } from './connection';
import { type DragPhase, droppedFileName, layerChannels } from './layerChannels';
import { serveMenu } from './menu/serveMenu';
import { reportGround } from './reportGround';
import { reportShape } from './windowShape';
import { hearWithoutFocus } from './withoutFocus';

function isHttp(url: string): boolean {
  return /^https?:/.test(url);
}

/** Links to elsewhere and `window.open` would each bring up a browser window with an address bar. */
function refuseNewWindows(): void {
  const refuse = (url: string) =>
    post(layerChannels.windowRefused, new URL(url, location.href).href);
  window.open = (url) => {
    refuse(String(url ?? 'about:blank'));
    return null;
  };
  const onClick = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented) return;
    const opensWindow =
      event.button === 1 ||
      event.ctrlKey ||
      event.metaKey ||
      event.shiftKey ||
      (link.target !== '' && link.target !== '_self' && !link.hasAttribute('download'));
    if (!opensWindow) return;
    event.preventDefault();
    refuse(link.href);
  };
  addEventListener('click', onClick);
  addEventListener('auxclick', onClick);
}

/**
 * The browser asks a page before it closes its window only if the page objects, and that question
 * is how the layer learns of the user's wish. A page that goes elsewhere by itself isn't asked.
 */
function askBeforeClosing(): void {
  let isLeavingByItself = false;
  navigation.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination;
    if (sameDocument) return;
    // The layer judges web addresses; anything else has no place in a window.
    if (!isHttp(url) && event.cancelable) event.preventDefault();
    else isLeavingByItself = true;
  });
  navigation.addEventListener('navigateerror', () => {
    isLeavingByItself = false;
  });
  addEventListener('beforeunload', (event) => {
    if (!isLeavingByItself) event.preventDefault();
  });
}

/** Hides the browser's menu, which offers to go back, to print and to save. Text fields keep theirs. */
function hideContextMenu(): void {
  addEventListener('contextmenu', (event) => {
    const [target] = event.composedPath();
    const isText =
      target instanceof HTMLInputElement ||
      target instanceof HTMLTextAreaElement ||
      (target instanceof HTMLElement && target.isContentEditable);
    if (!isText) event.preventDefault();
  });
}

/** Refuses files that no element takes: the browser would open them in place of the page. */
function refuseStrayFiles(): void {
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      const { dataTransfer, defaultPrevented } = event;
      if (defaultPrevented || !dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      dataTransfer.dropEffect = 'none';
    });
  }
}

/** Pages don't learn where a file lies. The main process can ask the browser, given the file itself. */
function keepDroppedFile(): void {
  const remember = ({ dataTransfer }: DragEvent) => {
    Object.assign(globalThis, { [droppedFileName]: dataTransfer?.files[0] });
  };
  addEventListener('drop', remember, { capture: true });
}

/** Asks the main process first, since the browser gives all windows the same permissions. */
function askForMedia(): void {
  const devices = globalThis.MediaDevices?.prototype;
  if (!devices) return;
  for (const name of ['getUserMedia', 'getDisplayMedia'] as const) {
    const open = devices[name];
    devices[name] = async function (this: MediaDevices, constraints?: MediaStreamConstraints) {
      if ((await request(layerChannels.mediaAccess, name, constraints?.video !== false)) !== true) {
        throw new DOMException('Permission denied', 'NotAllowedError');
      }
      return open.call(this, constraints);
    };
  }
}

/** An element with `data-window-drag` moves its window, as a title bar would. */
function moveByHandles(): void {
  let pointer: number | null = null;
  const drag = (phase: DragPhase, { screenX, screenY }: PointerEvent) =>
    post(layerChannels.drag, phase, screenX, screenY);
  addEventListener('pointerdown', (event) => {
    const { target, button, pointerId } = event;
    if (button !== 0 || !(target instanceof Element)) return;
    const handle = target.closest('[data-window-drag]');
    if (!handle) return;
    pointer = pointerId;
    // The window lags behind a fast pointer, which must not get lost outside of it.
    handle.setPointerCapture(pointerId);
    drag('start', event);
  });
  addEventListener('pointermove', (event) => {
    if (event.pointerId === pointer) drag('move', event);
  });
  for (const ending of ['pointerup', 'pointercancel'] as const) {
    addEventListener(ending, (event) => {
      if (event.pointerId === pointer) pointer = null;
    });
  }
}

/** Makes a page behave as a program's window. Runs before the page's own code. */
export function guardPage(): void {
  refuseNewWindows();
  askBeforeClosing();
  hideContextMenu();
  refuseStrayFiles();
  keepDroppedFile();
  askForMedia();
  keepBrowserShortcutsAway();
  moveByHandles();
  hearWithoutFocus();
  void serveMenu({ post, request, subscribe });
  if (isWindowCut) reportShape((shape) => post(layerChannels.shape, shape));
  else reportGround((color) => post(layerChannels.ground, color));
}
