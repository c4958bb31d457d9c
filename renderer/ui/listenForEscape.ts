/** While something is dragged, Escape takes the drag back and does nothing else: no dialog closes. */
export function listenForEscape(cancel: () => void, signal: AbortSignal): void {
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    cancel();
  };
  window.addEventListener('keydown', handleKey, { signal, capture: true });
}
