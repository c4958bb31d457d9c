/** All that take text: keys pressed in the other kinds of input belong to the editor. */
export const TEXT_FIELDS =
  'textarea, input:not([type=range], [type=checkbox], [type=radio], [type=color], [type=file])';

export const isTextField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof Element && target.matches(TEXT_FIELDS);

/**
 * Some fields take over what was typed when they are left. A press that makes the field go would come
 * before that, and the text would be lost with the field.
 */
export function leaveFieldFor(target: EventTarget | null): void {
  const field = document.activeElement;
  if (isTextField(field) && !(target instanceof Node && field.contains(target))) field.blur();
}

/** Takes over what was typed so far, as when the window is left: the field keeps the focus. */
export function commitTypedText(): void {
  document.activeElement?.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
}
