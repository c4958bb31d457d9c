import { useI18n } from '../../locales/i18n';
import { REGION_KINDS, type RegionKindName } from '../../project/regionKinds';
import { useTimelineState } from '../document/EditorStoresProvider';
import { useCommand } from '../shortcuts/useCommand';
import { kinds } from './BlockFrame';
import { BlockList } from './BlockList';
import { Block, SourceAudioBlock } from './blocks';
import { CAPTION_ROW, CLIP_ROW, compareRowIds, ZOOM_ROW } from './items/rowIds';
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
      className="pointer-events-none absolute inset-y-[7.5%] w-px bg-[linear-gradient(transparent,var(--grid)_35%,var(--grid)_65%,transparent)] [--grid:color-mix(in_oklab,var(--ink)_32%,transparent)]"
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

/** The blocks of one kind that lie on a row. */
function Blocks({
  kind,
  items,
  areAllSelected = false,
}: {
  kind: RegionKindName;
  items: readonly TimelineItem[];
  areAllSelected?: boolean;
}) {
  const selectedId = useTimelineState((state) => state[REGION_KINDS[kind].selection]);
  return (
    <BlockList items={items} isSelected={({ id }) => id === selectedId} className={kinds[kind]}>
      {(item) => <Block item={item} isSelected={areAllSelected || item.id === selectedId} />}
    </BlockList>
  );
}

function ClipRow() {
  const { t } = useI18n();
  const { shortcut } = useCommand('splitClip');
  const clips = useTimelineItems('clips');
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
      <Blocks kind="clip" items={clips} />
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
      <BlockList items={clips} isSelected={({ id }) => id === selectedId} className={kinds.audio}>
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
  const areAllSelected = useTimelineSelection((state) => state.areAllZoomsSelected);
  return (
    <QuickAddRow id={ZOOM_ROW} kind="zoom" findSpan={findZoomSpan} onAdd={additions.addZoom}>
      <Blocks kind="zoom" items={zooms} areAllSelected={areAllSelected} />
    </QuickAddRow>
  );
}

function CaptionRow() {
  const { additions } = useTimeline();
  const captions = useTimelineItems('captions');
  const isEnabled = useTimelineState((state) => state.autoCaptionSettings.enabled);
  const hasQuickAdd = useTimelineState((state) => state.autoCaptionSettings.timelineQuickAdd);
  if (!isEnabled && captions.length === 0) return null;
  return (
    <QuickAddRow
      id={CAPTION_ROW}
      kind="caption"
      findSpan={(room, timeMs) => (isEnabled && hasQuickAdd ? findCaptionSpan(room, timeMs) : null)}
      onAdd={additions.addCaption}
    >
      <Blocks kind="caption" items={captions} />
    </QuickAddRow>
  );
}

/** A row for each track that holds something, or will do so when the pointer is released. */
function TrackRows({ kind }: { kind: 'annotation' | 'audio' }) {
  const items: readonly TimelineItem[] = useTimelineItems(REGION_KINDS[kind].blocks);
  const returning = useLiveEdit((edit) => edit?.returning) ?? [];
  const blocks = [...items, ...returning.filter(({ variant }) => variant === kind)];
  const rowIds = [...new Set(blocks.map(({ rowId }) => rowId))].sort(compareRowIds);
  return rowIds.map((id) => (
    <TimelineRow key={id} id={id}>
      <Blocks kind={kind} items={items.filter(({ rowId }) => rowId === id)} />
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
      <TrackRows kind="annotation" />
      <TrackRows kind="audio" />
    </div>
  );
}
