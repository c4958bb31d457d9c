import type { EditorHistory } from './editorHistory';

/** Takes everything between pressing and releasing the pointer as one gesture. */
export function followGestures({
  beginGesture,
  endGesture,
}: Pick<EditorHistory, 'beginGesture' | 'endGesture'>): () => void {
  // What is dragged commits its last change, and a button acts, while the release is handled.
  const endAfterwards = () => setTimeout(endGesture);
  window.addEventListener('pointerdown', beginGesture, true);
  window.addEventListener('pointerup', endAfterwards, true);
  window.addEventListener('pointercancel', endAfterwards, true);
  // Only the window's own: controls lose the focus whenever another one is pressed.
  window.addEventListener('blur', endAfterwards);
  return () => {
    window.removeEventListener('pointerdown', beginGesture, true);
    window.removeEventListener('pointerup', endAfterwards, true);
    window.removeEventListener('pointercancel', endAfterwards, true);
    window.removeEventListener('blur', endAfterwards);
    endGesture();
  };
}
