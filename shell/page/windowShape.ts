import type { SolidPart } from '../index';
import { readColor } from './readColor';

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

export interface WindowShape {
  parts: SolidPart[];
  hasOpenMenu: boolean;
}

function measure(element: Element): SolidPart {
  const { x, y, width, height } = element.getBoundingClientRect();
  const { borderTopLeftRadius, backgroundColor } = getComputedStyle(element);
  const radius = Number.parseFloat(borderTopLeftRadius) || 0;
  const ground = getComputedStyle(document.documentElement, '::before').backgroundColor;
  return { x, y, width, height, radius, color: readColor(backgroundColor, ground) };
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
      parts: painted.map(measure).filter(isSeen),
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
