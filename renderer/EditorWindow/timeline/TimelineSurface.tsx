import { type PointerEvent, useCallback } from 'react';
import { useStore } from 'zustand';
import { useI18n } from '../../locales/i18n';
import { placeWithin } from '../../ui/pageZoom';
import { useProjectState, useTimelineState } from '../document/EditorStoresProvider';
import type { Timeline } from './createTimeline';
import { GhostPlayhead } from './GhostPlayhead';
import { followPointer } from './gestures/followPointer';
import { KeyframeMarkers } from './KeyframeMarkers';
import { SpanTooltip } from './SpanTooltip';
import { TimelinePlayhead } from './TimelinePlayhead';
import { TimelineRows } from './TimelineRows';
import { TimelineRuler } from './TimelineRuler';
import { useTimeline } from './timelineContext';
import { panRange, readWheel, zoomRange } from './view/visibleRange';
import { useSourceAudioTracks } from './waveform/useSourceAudioTracks';

function handleWheel({ view }: Timeline, surface: HTMLElement, event: WheelEvent) {
  const scrollArea = surface.parentElement!;
  const meaning = readWheel(event, scrollArea.scrollHeight > scrollArea.clientHeight + 1);
  if (meaning.type === 'scroll') return;
  event.preventDefault();
  const { x: px } = placeWithin(surface, event);
  const shown = view.getState();
  view.show(
    meaning.type === 'zoom' ? zoomRange(shown, px, meaning.factor) : panRange(shown, meaning.px),
  );
}

/** Takes the surface's element for as long as it is there; returns the way to stop. */
function attachSurface(timeline: Timeline, surface: HTMLElement): () => void {
  timeline.surface.current = surface;
  const measure = () => timeline.view.setWidth(surface.clientWidth);
  const sizeWatcher = new ResizeObserver(measure);
  sizeWatcher.observe(surface);
  measure();
  // React's own wheel events can't be cancelled, and the browser would zoom the whole page.
  const listener = (event: WheelEvent) => handleWheel(timeline, surface, event);
  surface.parentElement!.addEventListener('wheel', listener, { passive: false });
  return () => {
    timeline.surface.current = null;
    sizeWatcher.disconnect();
    surface.parentElement?.removeEventListener('wheel', listener);
  };
}

/** The telemetry may still be that of the recording before. */
function useIsCursorLoading(): boolean {
  const sourcePath = useProjectState((state) => state.videoSourcePath);
  const loadedPath = useTimelineState((state) => state.cursorTelemetrySourcePath);
  return sourcePath !== null && loadedPath !== sourcePath;
}

/** Names the block that the keys have chosen or changed. */
function ToldText() {
  const text = useStore(useTimeline().told);
  return (
    <p role="status" className="sr-only">
      {text}
    </p>
  );
}

/** The sheet with ruler, rows and playhead. A press on its free parts seeks. */
export function TimelineSurface() {
  const { t } = useI18n();
  const timeline = useTimeline();
  const { tracks, loading: isSoundLoading } = useSourceAudioTracks();
  const isCursorLoading = useIsCursorLoading();
  const attach = useCallback(
    (surface: HTMLElement | null) => (surface ? attachSurface(timeline, surface) : undefined),
    [timeline],
  );

  const scrub = (event: PointerEvent) => {
    const { currentTarget } = event;
    const isOnScrollBar = placeWithin(currentTarget, event).x >= currentTarget.clientWidth;
    if (event.button !== 0 || isOnScrollBar) return;
    timeline.selection.clear();
    followPointer(timeline, event, (pressed) => {
      timeline.seek(pressed.timeMs);
      return { move: ({ timeMs }) => timeline.seek(timeMs) };
    });
  };
  const hover = (event: PointerEvent) => {
    const { surface, hover: rest } = timeline;
    const { x: px } = placeWithin(surface.current!, event);
    const freeRow = event.target instanceof HTMLElement ? event.target.dataset.row : undefined;
    rest.setState({ px, rowId: freeRow ?? null }, true);
  };
  return (
    <section
      data-timeline
      // With this role, screen readers pass the arrow keys on to the timeline.
      role="application"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the timeline has keys of its own
      tabIndex={0}
      aria-label={t('timeline.name')}
      onPointerDown={scrub}
      onPointerMove={hover}
      onPointerLeave={() => timeline.hover.setState(null, true)}
      // The space for the scroll bar is always kept free, so that the blocks don't move when it
      // appears.
      className="flex min-h-0 grow flex-col overflow-x-hidden overflow-y-auto pr-3.5 pl-5 outline-none [scrollbar-gutter:stable]"
    >
      <div ref={attach} className="relative flex shrink-0 grow flex-col">
        <TimelineRuler />
        <TimelineRows sourceAudioTracks={tracks} />
        <GhostPlayhead />
        <KeyframeMarkers />
        <TimelinePlayhead isPreparing={isSoundLoading || isCursorLoading} />
        <SpanTooltip />
        <ToldText />
      </div>
    </section>
  );
}
