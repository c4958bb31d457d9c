const isWordStart = ({ value, selectionStart }: HTMLInputElement | HTMLTextAreaElement) =>
  selectionStart !== null && !/\S$/.test(value.slice(0, selectionStart));

/** Lets undo take back a word at a time in text fields. By itself the browser takes all that was typed. */
export function undoByWords(): void {
  document.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLTextAreaElement)) return;
    // React keeps this the same as the text. The browser would write it into the page, and begin anew
    // with each letter.
    const { defaultValue: value } = target;
    Object.defineProperty(target, 'defaultValue', { value, writable: true, configurable: true });
  });
  document.addEventListener('beforeinput', (event) => {
    const { target, inputType, data } = event;
    // Once all is undone that was typed here, the browser would go on in the field before.
    if (inputType.startsWith('history') && target !== document.activeElement)
      event.preventDefault();
    const isField = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
    if (!isField || inputType !== 'insertText' || !data?.trim() || !isWordStart(target)) return;
    // Placing the cursor ends the step, also where it is already.
    target.setSelectionRange(target.selectionStart, target.selectionEnd);
  });
}
