import { type KeyboardEvent, type PointerEvent, useCallback, useRef, useState } from 'react';
import { readStoredSetting, writeStoredSetting } from '../appSettings';
import { useI18n } from '../locales/i18n';
import { clamp } from '../project/clamp';
import { pageZoom } from '../ui/pageZoom';
import { useEditorStores } from './document/EditorStoresProvider';
import { useDocumentStatus } from './editor/EditorProvider';
import { TimelineEditor } from './timeline/TimelineEditor';

const HEIGHT_SETTING = 'quillary.editor.timelineHeight';
const SMALLEST_PX = 160;
/** The largest part of the window that the timeline may take. */
const LARGEST_SHARE = 0.6;
const KEY_STEP_PX = 24;

/** In pixels of the styles. */
const windowHeight = () => innerHeight / pageZoom();

const clampHeight = (height: number) =>
  Math.round(clamp(height, SMALLEST_PX, Math.max(SMALLEST_PX, LARGEST_SHARE * windowHeight())));

/** The height that the user has chosen by dragging; null until then. */
function useChosenHeight() {
  const [height, setHeight] = useState(() => {
    const stored = readStoredSetting(HEIGHT_SETTING);
    return typeof stored === 'number' && Number.isFinite(stored) ? stored : null;
  });
  const latest = useRef(height);
  return {
    height: height === null ? null : clampHeight(height),
    change(next: number) {
      latest.current = clampHeight(next);
      setHeight(latest.current);
    },
    keep: () => void writeStoredSetting(HEIGHT_SETTING, latest.current),
  };
}

/** How high an element is at the moment, in pixels of the styles. Notices lie above it. */
function useShownHeight() {
  const [height, setHeight] = useState(SMALLEST_PX);
  const measure = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const watcher = new ResizeObserver(() => {
      const shown = Math.round(element.getBoundingClientRect().height / pageZoom());
      setHeight(shown);
      document.documentElement.style.setProperty('--timeline-height', `${shown}px`);
    });
    watcher.observe(element);
    return () => watcher.disconnect();
  }, []);
  return [height, measure] as const;
}

export function TimelinePane() {
  const { t } = useI18n();
  const { timelineRef } = useEditorStores().parts;
  const { height: chosenHeight, change, keep } = useChosenHeight();
  const [height, measure] = useShownHeight();
  const documentId = useDocumentStatus((status) => status.documentId);
  const drag = useRef<{ y: number; height: number } | null>(null);

  const move = ({ clientY }: PointerEvent) => {
    if (drag.current) change(drag.current.height + (drag.current.y - clientY) / pageZoom());
  };
  const end = () => {
    if (drag.current) keep();
    drag.current = null;
  };
  const press = (event: KeyboardEvent) => {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    change(height + direction * KEY_STEP_PX);
    keep();
  };
  return (
    // The lit edge shows that key presses now go to the timeline.
    <div
      ref={measure}
      className="relative flex shrink-0 flex-col border-t border-line bg-canvas transition-colors has-[[data-timeline]:focus]:border-accent/70"
      // Until the user chooses, it has room for the rows of a usual film. It doesn't grow with them: the
      // buttons above it would move away under the pointer.
      style={{ height: chosenHeight ?? `max(${SMALLEST_PX}px, 0.24 * var(--window-height))` }}
    >
      {/* biome-ignore lint/a11y/useSemanticElements: a rule can't be moved */}
      <div
        role="separator"
        tabIndex={0}
        aria-label={t('editor.timeline.height')}
        aria-orientation="horizontal"
        aria-valuenow={height}
        aria-valuemin={SMALLEST_PX}
        aria-valuemax={clampHeight(Number.POSITIVE_INFINITY)}
        className="absolute inset-x-0 -top-1 z-50 h-2 cursor-ns-resize touch-none outline-none transition-colors hover:bg-accent/40 focus-visible:bg-accent"
        onPointerDown={(event) => {
          event.currentTarget.setPointerCapture(event.pointerId);
          drag.current = { y: event.clientY, height };
        }}
        onPointerMove={move}
        onPointerUp={end}
        onPointerCancel={end}
        onKeyDown={press}
      />
      {/* Each document gets a timeline of its own, with its own markers and visible range. */}
      <TimelineEditor key={documentId} ref={timelineRef} />
    </div>
  );
}
