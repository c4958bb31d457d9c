import { leaveFieldFor } from '../textFields';
import type { EditorHistory } from './editorHistory';

/**
 * Takes everything between pressing and releasing the pointer as one gesture, and all that is typed
 * into a field until it is left.
 */
export function followGestures({
  beginGesture,
  endGesture,
}: Pick<EditorHistory, 'beginGesture' | 'endGesture'>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isTyping = false;
  // While the release is handled, a dragged element commits its last change, and a pressed button
  // acts.
  const endAfterwards = () => {
    timer = setTimeout(endGesture);
  };
  const begin = ({ type, target }: Event) => {
    if (type === 'pointerdown') leaveFieldFor(target);
    // On a busy page the next press may be handled before the last gesture has ended.
    clearTimeout(timer);
    isTyping = false;
    endGesture();
    beginGesture();
  };
  const type = (event: Event) => {
    if (isTyping) return;
    begin(event);
    isTyping = true;
  };
  const stopTyping = () => {
    if (!isTyping) return;
    isTyping = false;
    endGesture();
  };
  window.addEventListener('pointerdown', begin, true);
  window.addEventListener('pointerup', endAfterwards, true);
  window.addEventListener('pointercancel', endAfterwards, true);
  // The event of the window itself: each control that loses the focus causes one, too.
  window.addEventListener('blur', endAfterwards);
  window.addEventListener('beforeinput', type, true);
  window.addEventListener('focusout', stopTyping, true);
  return () => {
    window.removeEventListener('pointerdown', begin, true);
    window.removeEventListener('pointerup', endAfterwards, true);
    window.removeEventListener('pointercancel', endAfterwards, true);
    window.removeEventListener('blur', endAfterwards);
    window.removeEventListener('beforeinput', type, true);
    window.removeEventListener('focusout', stopTyping, true);
    endGesture();
  };
}
