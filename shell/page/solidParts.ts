/** A rounded part of a transparent window that is really there. */
export interface SolidPart {
  x: number;
  y: number;
  width: number;
  height: number;
  radius: number;
}

/**
 * A transparent window is cut to the elements that carry this attribute; clicks between them reach
 * the desktop. A page without such elements keeps its whole window.
 */
const shapeAttribute = 'data-window-shape';

function measure(element: Element): SolidPart {
  const { x, y, width, height } = element.getBoundingClientRect();
  const radius = Number.parseFloat(getComputedStyle(element).borderTopLeftRadius) || 0;
  return { x, y, width, height, radius };
}

function isSeen({ width, height }: SolidPart): boolean {
  return width > 0 && height > 0;
}

/** Tells which parts of the page are solid, now and whenever one moves, grows, comes or goes. */
export function reportSolidParts(report: (parts: SolidPart[]) => void): void {
  let lastReport = '';
  let isScheduled = false;
  let movingUntil = 0;

  function check() {
    isScheduled = false;
    const parts = [...document.querySelectorAll(`[${shapeAttribute}]`)].map(measure).filter(isSeen);
    const current = JSON.stringify(parts);
    if (current !== lastReport) {
      // An animation moves a part without changing the document: look again until it rests.
      movingUntil = performance.now() + 500;
      if (lastReport !== '' || parts.length > 0) report(parts);
      lastReport = current;
    }
    if (performance.now() < movingUntil) schedule();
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
