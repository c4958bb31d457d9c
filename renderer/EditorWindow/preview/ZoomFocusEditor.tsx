/*
 * Lays a surface over the preview on which a press or drag sets the focus of the selected zoom.
 * The focus isn't kept here: each change goes out through `onZoomFocusChange`, and the frame is
 * worked out again from the `region` that comes back. Pointer positions pass through
 * `focusAtPoint`, while arrow keys add their steps to the present focus directly.
 */
import type { PointerEvent } from 'react';
import { useI18n } from '../../locales/i18n';
import type { ZoomFocus, ZoomRegion } from '../../project/types';
import type { Rect } from '../../scene/geometry';
import { moveByKeys } from '../../ui/moveByKeys';
import { placeWithin } from '../../ui/pageZoom';
import { useDrag } from '../../ui/useDrag';
import { focusAtPoint, zoomFocusWindow } from './zoomFocusWindow';

interface ZoomFocusEditorProps {
  /** The selected zoom, when its focus is the user's to set. */
  region: ZoomRegion;
  mask: Rect;
  onSelectZoom(id: string): void;
  onZoomFocusChange(id: string, focus: ZoomFocus): void;
}

/**
 * Shows what the selected zoom will show, and moves it to where the pointer presses, or with the arrow
 * keys.
 */
export function ZoomFocusEditor({
  region,
  mask,
  onSelectZoom,
  onZoomFocusChange,
}: ZoomFocusEditorProps) {
  const { t } = useI18n();
  const { begin, getStart, end } = useDrag<ZoomFocus>();

  const moveFocus = (event: PointerEvent<HTMLDivElement>) => {
    event.preventDefault();
    // Measured against the whole surface, not the frame inside it, even when the press lands on
    // the frame.
    const point = placeWithin(event.currentTarget, event);
    onZoomFocusChange(region.id, focusAtPoint(point, mask, region.depth));
  };
  const window = zoomFocusWindow(region, mask);
  const { cx, cy } = region.focus;
  // A slider holds one number, so `aria-valuenow` gets x alone and the text gets both: a focus of
  // 0.25 and 0.5 reads "25%, 50%".
  const [x, y] = [cx, cy].map((part) => Math.round(100 * part));
  return (
    <div
      className="pointer-events-auto absolute inset-0 cursor-crosshair touch-none overflow-hidden"
      onPointerDown={(event) => {
        onSelectZoom(region.id);
        event.currentTarget.setPointerCapture(event.pointerId);
        // The callback keeps the `region` of this render, so it restores the focus from before the
        // press.
        begin(region.focus, () => onZoomFocusChange(region.id, region.focus));
        moveFocus(event);
      }}
      onPointerMove={(event) => {
        // Without a begun drag, mere hovering would move the focus.
        if (getStart()) moveFocus(event);
      }}
      onLostPointerCapture={end}
    >
      <div
        data-zoom-focus
        role="slider"
        tabIndex={0}
        aria-label={`${t('settings.sections.zoom')}: ${t('settings.effects.webcamPosition')}`}
        aria-valuenow={x}
        aria-valuetext={`${x}%, ${y}%`}
        onKeyDown={moveByKeys((dx, dy) =>
          onZoomFocusChange(region.id, { cx: cx + dx, cy: cy + dy }),
        )}
        className="absolute -outline-offset-4 rounded-inner border-2 border-white shadow-[0_0_0_1px_rgb(0_0_0/0.35),0_0_0_9999px_rgb(0_0_0/0.38)]"
        style={{ left: window.x, top: window.y, width: window.width, height: window.height }}
      />
    </div>
  );
}
