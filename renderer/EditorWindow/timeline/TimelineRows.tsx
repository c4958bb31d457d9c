import { useI18n } from '../../locales/i18n';
import { useTimelineState } from '../document/EditorStoresProvider';
import { useCommand } from '../shortcuts/useCommand';
import { BlockList } from './BlockList';
import {
  AnnotationBlock,
  AudioBlock,
  CaptionBlock,
  ClipBlock,
  SourceAudioBlock,
  ZoomBlock,
} from './blocks';
import {
  annotationTrackFromRowId,
  audioTrackFromRowId,
  CAPTION_ROW,
  CLIP_ROW,
  ZOOM_ROW,
} from './items/rowIds';
import type { TimelineItem } from './items/timelineItems';
import { findCaptionSpan, findZoomSpan } from './placement/addBlock';
import { SourceWaveforms } from './SourceWaveforms';
import { QuickAddRow, TimelineRow } from './TimelineRow';
import {
  useLiveEdit,
  useTimeline,
  useTimelineItems,
  useTimelineSelection,
  useVisibleRange,
} from './timelineContext';
import { placeSpan } from './view/placeSpan';
import { computeGridTimes } from './view/rulerMarks';
import { toPixels } from './view/visibleRange';
import type { SourceAudioTrack } from './waveform/useSourceAudioTracks';

/** Faint lines at the times of the ruler. */
function TimelineGridLines() {
  const view = useVisibleRange();
  return computeGridTimes(view).map((timeMs) => (
    <span
      key={timeMs}
      className="pointer-events-none absolute inset-y-[7.5%] w-px bg-linear-to-b from-transparent via-ink/25 to-transparent"
      style={{ left: toPixels(view, timeMs) }}
    />
  ));
}

/** Where a clip that is held over the others would come down. */
function LandingPlace() {
  const view = useVisibleRange();
  const landing = useLiveEdit((edit) => edit?.landing);
  const place = landing && placeSpan(view, landing);
  if (!place) return null;
  return (
    <div
      className="pointer-events-none absolute inset-y-[7.5%] rounded-control border border-track-clip/80 border-dashed bg-track-clip/15"
      style={{ left: place.left, width: place.width }}
    />
  );
}

function ClipRow() {
  const { t } = useI18n();
  const { shortcut } = useCommand('splitClip');
  const clips = useTimelineItems('clips');
  const selectedId = useTimelineState((state) => state.selectedClipId);
  return (
    // The row of clips stays in sight while the rows below are scrolled.
    <TimelineRow
      id={CLIP_ROW}
      className="sticky! top-8 z-10 bg-[color-mix(in_oklab,var(--ink)_3%,var(--canvas))]!"
    >
      <TimelineGridLines />
      <LandingPlace />
      {clips.length === 0 && (
        <span className="pointer-events-none absolute inset-0 grid place-items-center text-sm text-faint">
          {t('timeline.clip.splitHint', { keys: shortcut })}
        </span>
      )}
      <BlockList
        items={clips}
        isSelected={({ id }) => id === selectedId}
        className="[--kind:var(--track-clip)]"
      >
        {(item) => <ClipBlock item={item} isSelected={item.id === selectedId} />}
      </BlockList>
    </TimelineRow>
  );
}

function SourceAudioRows({ tracks }: { tracks: readonly SourceAudioTrack[] }) {
  const clips = useTimelineItems('clips').filter((clip) => clip.showSourceAudio);
  const selectedId = useTimelineState((state) => state.selectedClipId);
  if (clips.length === 0) return null;
  return tracks.map((track) => (
    <TimelineRow key={track.id} id={`row-source-audio-${track.id}`}>
      <SourceWaveforms clips={clips} track={track} />
      <BlockList
        items={clips}
        isSelected={({ id }) => id === selectedId}
        className="[--kind:var(--track-audio)]"
      >
        {(clip) => (
          <SourceAudioBlock clip={clip} label={track.label} isSelected={clip.id === selectedId} />
        )}
      </BlockList>
    </TimelineRow>
  ));
}

function ZoomRow() {
  const { additions } = useTimeline();
  const zooms = useTimelineItems('zooms');
  const selectedId = useTimelineState((state) => state.selectedZoomId);
  const areAllSelected = useTimelineSelection((state) => state.areAllZoomsSelected);
  return (
    <QuickAddRow
      id={ZOOM_ROW}
      findSpan={findZoomSpan}
      onAdd={additions.addZoom}
      ghostClassName="[--kind:var(--track-zoom)]"
    >
      <BlockList
        items={zooms}
        isSelected={({ id }) => id === selectedId}
        className="[--kind:var(--track-zoom)]"
      >
        {(item) => <ZoomBlock item={item} isSelected={areAllSelected || item.id === selectedId} />}
      </BlockList>
    </QuickAddRow>
  );
}

function CaptionRow() {
  const { additions } = useTimeline();
  const captions = useTimelineItems('captions');
  const selectedId = useTimelineState((state) => state.selectedCaptionId);
  const isEnabled = useTimelineState((state) => state.autoCaptionSettings.enabled);
  const hasQuickAdd = useTimelineState((state) => state.autoCaptionSettings.timelineQuickAdd);
  if (!isEnabled && captions.length === 0) return null;
  return (
    <QuickAddRow
      id={CAPTION_ROW}
      findSpan={(room, timeMs) => (isEnabled && hasQuickAdd ? findCaptionSpan(room, timeMs) : null)}
      onAdd={additions.addCaption}
      ghostClassName="[--kind:var(--track-caption)]"
    >
      <BlockList
        items={captions}
        isSelected={({ id }) => id === selectedId}
        className="[--kind:var(--track-caption)]"
      >
        {(item) => <CaptionBlock item={item} isSelected={item.id === selectedId} />}
      </BlockList>
    </QuickAddRow>
  );
}

/**
 * A row for each track that holds something, from the first track on, or will do so when the pointer is
 * released.
 */
function useRows<Item extends TimelineItem>(
  variant: Item['variant'],
  items: readonly Item[],
  trackOf: (rowId: string) => number,
): [string, Item[]][] {
  const returning = useLiveEdit((edit) => edit?.returning) ?? [];
  const blocks = [...items, ...returning.filter((block) => block.variant === variant)];
  const rowIds = [...new Set(blocks.map((block) => block.rowId))];
  return rowIds
    .sort((a, b) => trackOf(a) - trackOf(b))
    .map((rowId) => [rowId, items.filter((item) => item.rowId === rowId)]);
}

function AnnotationRows() {
  const annotations = useTimelineItems('annotations');
  const selectedId = useTimelineState((state) => state.selectedAnnotationId);
  return useRows('annotation', annotations, annotationTrackFromRowId).map(([rowId, items]) => (
    <TimelineRow key={rowId} id={rowId}>
      <BlockList
        items={items}
        isSelected={({ id }) => id === selectedId}
        className="[--kind:var(--track-annotation)]"
      >
        {(item) => <AnnotationBlock item={item} isSelected={item.id === selectedId} />}
      </BlockList>
    </TimelineRow>
  ));
}

function AudioRows() {
  const audio = useTimelineItems('audio');
  const selectedId = useTimelineState((state) => state.selectedAudioId);
  return useRows('audio', audio, audioTrackFromRowId).map(([rowId, items]) => (
    <TimelineRow key={rowId} id={rowId}>
      {items.map((item) => (
        <AudioBlock key={item.id} item={item} isSelected={item.id === selectedId} />
      ))}
    </TimelineRow>
  ));
}

/** The rows share the height of the timeline, and scroll when it is too small for them. */
export function TimelineRows({
  sourceAudioTracks,
}: {
  sourceAudioTracks: readonly SourceAudioTrack[];
}) {
  const { t, locale } = useI18n();
  return (
    <div
      // Blocks are drawn anew only when their regions change, but a new language changes their names.
      key={locale}
      role="listbox"
      aria-label={t('timeline.blocks')}
      aria-multiselectable
      className="grid grow auto-rows-fr gap-0.5 py-1"
    >
      <ClipRow />
      <SourceAudioRows tracks={sourceAudioTracks} />
      <ZoomRow />
      <CaptionRow />
      <AnnotationRows />
      <AudioRows />
    </div>
  );
}
