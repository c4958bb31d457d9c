import { clamp } from '../../project/clamp';
import { formatTimeRange } from './items/blockTexts';
import { useLiveEdit, useVisibleRange } from './timelineContext';

/** Tells the times of what is being dragged. */
export function SpanTooltip() {
  const { widthPx } = useVisibleRange();
  const told = useLiveEdit((edit) => edit?.told);
  if (!told) return null;
  return (
    <div className="pointer-events-none absolute inset-x-0 top-0 bottom-0 z-50">
      <output
        className="sticky top-1 block w-max -translate-x-1/2 animate-fade-in rounded-tag bg-ink px-2 py-1 text-xs font-medium text-canvas tabular-nums shadow-popover"
        style={{ marginLeft: clamp(told.px, 50, Math.max(50, widthPx - 50)) }}
      >
        {formatTimeRange(told.span)}
      </output>
    </div>
  );
}
