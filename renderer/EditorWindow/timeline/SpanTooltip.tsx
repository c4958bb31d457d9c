import { formatTimeRange } from './items/blockTexts';
import { useLiveEdit } from './timelineContext';

/** Tells the times of what is being dragged. */
export function SpanTooltip() {
  const told = useLiveEdit((edit) => edit?.told);
  if (!told) return null;
  return (
    <div className="pointer-events-none absolute inset-0 z-50 flex items-start">
      {/* It begins at the pointer, and gives way where the times would be cut off. */}
      <span style={{ width: Math.max(0, told.px) }} />
      <output className="sticky top-1 shrink-0 animate-fade-in rounded-tag bg-ink px-2 py-1 text-xs font-medium text-canvas tabular-nums shadow-popover">
        {formatTimeRange(told.span)}
      </output>
    </div>
  );
}
