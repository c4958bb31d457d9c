/*
 * Draws a line at the hovered pixel, and nothing while an edit is running or no hover is known.
 */
import { useStore } from 'zustand';
import { useLiveEdit, useTimeline, useVisibleRange } from './timelineContext';
import { toMs } from './view/visibleRange';

/** A faint line under the pointer. */
export function GhostPlayhead() {
  const view = useVisibleRange();
  const hover = useStore(useTimeline().hover);
  const isEditing = useLiveEdit((edit) => edit !== null);
  if (!hover || isEditing) return null;
  const timeMs = toMs(view, hover.px);
  // The pointer can be beyond the end: with a totalMs of 5000, a place at 5200 gets no line.
  if (timeMs < 0 || timeMs > view.totalMs) return null;
  return (
    <div
      className="pointer-events-none absolute inset-y-0 left-0 z-20 w-px bg-ink/35 will-change-transform"
      style={{ translate: `${hover.px}px` }}
    />
  );
}
