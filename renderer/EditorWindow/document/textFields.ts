/** Kinds of input that take no text: keys pressed there belong to the editor. */
const TEXTLESS_INPUTS = [
  'range',
  'checkbox',
  'radio',
  'button',
  'submit',
  'reset',
  'color',
  'file',
];

export function isTextField(target: EventTarget | null): target is HTMLElement {
  if (target instanceof HTMLInputElement) return !TEXTLESS_INPUTS.includes(target.type);
  return (
    target instanceof HTMLTextAreaElement ||
    (target instanceof HTMLElement && target.isContentEditable)
  );
}

/**
 * Some fields take over what was typed when they are left. A press that makes the field go would come
 * before that, and the text would be lost with the field.
 */
export function leaveFieldFor(target: EventTarget | null): void {
  const field = document.activeElement;
  if (isTextField(field) && !(target instanceof Node && field.contains(target))) field.blur();
}

/** Takes over what was typed so far, and lets the user go on. */
export function commitTypedText(): void {
  const field = document.activeElement;
  if (!isTextField(field)) return;
  field.blur();
  field.focus({ preventScroll: true });
}
