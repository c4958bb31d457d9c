/**
 * Chinese, Japanese and Korean are typed with keys that choose among proposals. On a Mac these are told as
 * Enter and Escape, which would leave the field with half a word, or without what was typed.
 */
export function leaveKeysToInputMethod(): void {
  const keep = (event: KeyboardEvent) => event.isComposing && event.stopImmediatePropagation();
  window.addEventListener('keydown', keep, true);
}
