import { isTextField, leaveFieldFor } from '../textFields';
import type { EditorHistory } from './editorHistory';

/** What goes on at the moment, as one step. */
type Gesture = { by: 'pointer' | 'typing' } | { by: 'key'; code: string };

/**
 * Takes everything between pressing and releasing the pointer or a key as one gesture, and all that is
 * typed into a field until it is left.
 */
export function followGestures({
  beginGesture,
  endGesture,
}: Pick<EditorHistory, 'beginGesture' | 'endGesture'>): () => void {
  let gesture: Gesture | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => {
    gesture = null;
    endGesture();
  };
  // While the release is handled, a dragged element commits its last change, and a pressed button
  // acts.
  const endAfterwards = () => {
    clearTimeout(timer);
    timer = setTimeout(end);
  };
  const begin = (next: Gesture) => {
    // On a busy page the next press may be handled before the last gesture has ended.
    clearTimeout(timer);
    end();
    gesture = next;
    beginGesture();
  };
  const press = ({ target }: Event) => {
    leaveFieldFor(target);
    begin({ by: 'pointer' });
  };
  const type = () => {
    if (gesture?.by !== 'typing') begin({ by: 'typing' });
  };
  const stopTyping = () => {
    if (gesture?.by === 'typing') end();
  };
  const pressKey = ({ code, repeat, target }: KeyboardEvent) => {
    // A drag stays one step, whatever is pressed meanwhile.
    if (!repeat && gesture?.by !== 'pointer' && !isTextField(target)) begin({ by: 'key', code });
  };
  const releaseKey = ({ code, key }: KeyboardEvent) => {
    // macOS doesn't tell when a key is released while Command is held.
    if (gesture?.by === 'key' && (gesture.code === code || key === 'Meta')) endAfterwards();
  };
  window.addEventListener('pointerdown', press, true);
  window.addEventListener('pointerup', endAfterwards, true);
  window.addEventListener('pointercancel', endAfterwards, true);
  // The event of the window itself: each control that loses the focus causes one, too.
  window.addEventListener('blur', endAfterwards);
  window.addEventListener('beforeinput', type, true);
  window.addEventListener('focusout', stopTyping, true);
  window.addEventListener('keydown', pressKey, true);
  window.addEventListener('keyup', releaseKey, true);
  return () => {
    window.removeEventListener('pointerdown', press, true);
    window.removeEventListener('pointerup', endAfterwards, true);
    window.removeEventListener('pointercancel', endAfterwards, true);
    window.removeEventListener('blur', endAfterwards);
    window.removeEventListener('beforeinput', type, true);
    window.removeEventListener('focusout', stopTyping, true);
    window.removeEventListener('keydown', pressKey, true);
    window.removeEventListener('keyup', releaseKey, true);
    clearTimeout(timer);
    end();
  };
}
