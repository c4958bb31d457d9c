const REACHABLE = 'button, input, select, textarea, a[href], [tabindex]';

/** The next one in reading order, and behind the last one the one before. */
function findNeighbour(element: Element): HTMLElement | undefined {
  const area = element.closest('[role=dialog]') ?? document;
  const reachable = [...area.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (other) => !other.matches(':disabled, [tabindex="-1"]') && other.getClientRects().length > 0,
  );
  const isBehind = (other: Element) =>
    Boolean(element.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING);
  return reachable.find(isBehind) ?? reachable.at(-1);
}

/**
 * A button that can't be pressed any more would leave the user without a place on the page: the focus
 * goes on to its neighbour.
 */
export function keepFocus(): void {
  new MutationObserver((changes) => {
    const { activeElement } = document;
    const hasLost = changes.some(({ target }) => target === activeElement);
    if (hasLost && activeElement?.matches(':disabled')) {
      findNeighbour(activeElement)?.focus({ preventScroll: true });
    }
  }).observe(document, { subtree: true, attributeFilter: ['disabled'] });
}
