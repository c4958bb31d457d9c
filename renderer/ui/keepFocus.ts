const REACHABLE = 'button, input, select, textarea, a[href], [tabindex]';
/** They give the focus back by themselves. */
const OPENED = '[role=dialog], [role=menu], [role=listbox], [data-radix-popper-content-wrapper]';

/** The next one in reading order behind a place, and behind the last one the one before. */
function findNeighbour(place: Element, { inside = false } = {}): HTMLElement | undefined {
  const area = place.closest('[role=dialog]') ?? document;
  const reachable = [...area.querySelectorAll<HTMLElement>(REACHABLE)].filter(
    (other) => !other.matches(':disabled, [tabindex="-1"]') && other.getClientRects().length > 0,
  );
  const isBehind = (other: Element) =>
    Boolean(place.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING) &&
    (inside || !place.contains(other));
  return reachable.find(isBehind) ?? reachable.at(-1);
}

/** Whatever has come in its place, or follows it. */
function findSuccessor({ target, previousSibling }: MutationRecord): HTMLElement | undefined {
  if (previousSibling instanceof Element) return findNeighbour(previousSibling);
  return target instanceof Element ? findNeighbour(target, { inside: true }) : undefined;
}

/**
 * A button that can't be pressed any more, or is gone, would leave the user without a place on the
 * page: the focus goes on to its neighbour.
 */
export function keepFocus(): void {
  let focused: Element | null = null;
  document.addEventListener('focusin', ({ target }) => {
    focused = target instanceof Element ? target : null;
  });
  document.addEventListener('focusout', ({ target }) => {
    // What is being taken out of the page loses the focus, too, but the user hasn't left it.
    queueMicrotask(() => {
      if (focused === target && focused?.isConnected) focused = null;
    });
  });

  const goOn = (changes: MutationRecord[]) => {
    const { activeElement, body } = document;
    if (activeElement !== body) {
      const hasLost = changes.some(({ target }) => target === activeElement);
      if (!hasLost || !activeElement?.matches(':disabled')) return;
      findNeighbour(activeElement)?.focus({ preventScroll: true });
      return;
    }
    if (!focused || focused.isConnected) return;
    const removal = changes.find(({ removedNodes }) =>
      [...removedNodes].some((node) => node.contains(focused)),
    );
    const isOpened = focused.closest(OPENED) !== null;
    focused = null;
    if (!removal || isOpened) return;
    // It may have gone because the user is leaving it: then the focus is on its way to somewhere else.
    setTimeout(() => {
      if (document.activeElement === body) findSuccessor(removal)?.focus({ preventScroll: true });
    });
  };
  new MutationObserver(goOn).observe(document, {
    subtree: true,
    childList: true,
    attributeFilter: ['disabled'],
  });
}
