const REACHABLE = 'button, input, select, textarea, a[href], [tabindex]';
/** These return the focus by themselves when they close. */
const OPENED = '[role=dialog], [role=menu], [role=listbox], [data-radix-popper-content-wrapper]';

/**
 * The next focusable element in reading order after a place; after the last one, the one before it.
 */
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

/** The element that took the removed one's place, or the next one after it. */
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
    // An element that is being removed loses the focus as well, although the user hasn't moved it.
    queueMicrotask(() => {
      const isLeft = focused?.isConnected && focused !== document.activeElement;
      if (focused === target && isLeft) focused = null;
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
    // The element may have been removed because the user is moving on. The focus then arrives
    // somewhere else within a moment.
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
