import type { SolidPart } from '../index';

/**
 * A transparent window is cut to the elements that carry this attribute; clicks between them reach
 * the desktop. Elements that are about to disappear don't count any more, and stay painted until
 * the window has been cut.
 */
const partSelector = '[data-window-shape]:not([data-state=closed], [data-removed=true])';
/** Menus and questions, which Escape closes. */
const openMenuSelector = '[data-window-shape][data-state=open]';

/** After so many frames a new element is painted for certain, and may be shown. */
const paintingFrames = 3;

const longestColorWaitMs = 500;

export interface WindowShape {
  parts: SolidPart[];
  hasOpenMenu: boolean;
}

/** What a colour of the page's styles looks like over another one. */
function mixColor(color: string, ground: string): string {
  const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!;
  for (const layer of [ground, color]) {
    canvas.fillStyle = layer;
    canvas.fillRect(0, 0, 1, 1);
  }
  const pixel = [...canvas.getImageData(0, 0, 1, 1).data.subarray(0, 3)];
  return `#${pixel.map((share) => share.toString(16).padStart(2, '0')).join('')}`;
}

/** Colours by their names in the page's styles; undefined ones are yet to be found out. */
const knownColors = new Map<string, string | undefined>();

/** The page's first canvas takes 20 ms, for which no window shall wait: `whenKnown` is called later. */
function readColor(color: string, whenKnown: () => void): string | undefined {
  const ground = getComputedStyle(document.documentElement, '::before').backgroundColor;
  const name = `${color} over ${ground}`;
  if (!knownColors.has(name)) {
    knownColors.set(name, undefined);
    requestIdleCallback(
      () => {
        knownColors.set(name, mixColor(color, ground));
        whenKnown();
      },
      { timeout: longestColorWaitMs },
    );
  }
  return knownColors.get(name);
}

function measure(element: Element, whenKnown: () => void): SolidPart {
  const { x, y, width, height } = element.getBoundingClientRect();
  const { borderTopLeftRadius, backgroundColor } = getComputedStyle(element);
  const radius = Number.parseFloat(borderTopLeftRadius) || 0;
  const color = readColor(backgroundColor, whenKnown);
  return { x, y, width, height, radius, ...(color && { color }) };
}

function isSeen({ width, height }: SolidPart): boolean {
  return width > 0 && height > 0;
}

/** Tells what is to be seen of the page's window, now and whenever that changes. */
export function reportShape(report: (shape: WindowShape) => void): void {
  const framesOf = new WeakMap<Element, number>();
  let lastReport = JSON.stringify({ parts: [], hasOpenMenu: false });
  let isScheduled = false;
  let movingUntil = 0;

  function check() {
    isScheduled = false;
    // The page's style sheet draws soft edges only in windows that aren't cut. The attribute is
    // written once: writing it again would count as a change of the document and start this anew.
    document.documentElement.dataset.windowCut ??= '';
    const elements = [...document.querySelectorAll(partSelector)];
    const painted = elements.filter((element) => (framesOf.get(element) ?? 0) >= paintingFrames);
    for (const element of elements) framesOf.set(element, (framesOf.get(element) ?? 0) + 1);
    const shape = {
      parts: painted.map((element) => measure(element, schedule)).filter(isSeen),
      hasOpenMenu: document.querySelector(openMenuSelector) !== null,
    };
    const current = JSON.stringify(shape);
    if (current !== lastReport) {
      // An animation moves a part without changing the document: look again until it rests.
      movingUntil = performance.now() + 500;
      report(shape);
      lastReport = current;
    }
    if (painted.length < elements.length || performance.now() < movingUntil) schedule();
  }

  function schedule() {
    if (isScheduled) return;
    isScheduled = true;
    requestAnimationFrame(check);
  }

  new MutationObserver(schedule).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    characterData: true,
  });
  for (const event of ['resize', 'transitionrun', 'animationstart', 'load']) {
    addEventListener(event, schedule, true);
  }
  schedule();
}
