/**
 * Calls `cancel` when Escape is pressed during a drag. The key does nothing else then: no dialog
 * closes.
 */
export function listenForEscape(cancel: () => void, signal: AbortSignal): void {
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    cancel();
  };
  window.addEventListener('keydown', handleKey, { signal, capture: true });
}
