import type { TimelineMs } from '../../mediaTiming/clocks';
import { listFilledSpans, spanOf } from '../../mediaTiming/film';
import { MIN_ITEM_MS, type TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { clamp } from '../../project/clamp';
import type { CaptionCue, Span } from '../../project/types';
import { CAPTION_TRANSITION_MS } from '../../scene/captions/layoutCaptions';
import type { EditorStores } from '../document/editorStores';
import type { TimelineProjection } from '../document/timelineProjection';
import {
  createCaptionId,
  findRoomForCue,
  mergeCaptionCuePair,
  removeCaptionCue,
  retimeShownPart,
  sortCaptionCues,
  splitCaptionCueAt,
} from './captionEdits';
import { editCueText } from './captionTextEdits';
import { findCommon, findRoom } from './overClips';
import type { PlaybackCommands } from './playbackCommands';
import { selectRegion } from './regionCommands';
import { leaveSection } from './selection';

/**
 * Where a caption's block comes to lie when one of its edges is to be at a time: at most as far as there is
 * room. Nowhere else when the edge would pass the other one.
 */
function moveEdge(
  { startMs, endMs }: Span,
  edge: 'startMs' | 'endMs',
  timeMs: TimelineMs,
  room: Span,
): TimelineSpan {
  const shortestMs = Math.min(MIN_ITEM_MS, endMs - startMs);
  if (edge === 'startMs' && timeMs < endMs) {
    return { start: clamp(timeMs, room.startMs, endMs - shortestMs), end: endMs };
  }
  if (edge === 'endMs' && timeMs > startMs) {
    return { start: startMs, end: clamp(timeMs, startMs + shortestMs, room.endMs) };
  }
  return { start: startMs, end: endMs };
}

export function createCaptionCommands(
  { timeline, ui, parts }: Pick<EditorStores, 'timeline' | 'ui' | 'parts'>,
  projection: TimelineProjection,
  { handleTimelineSeek }: Pick<PlaybackCommands, 'handleTimelineSeek'>,
) {
  const { setAutoCaptions, setAutoCaptionSettings } = timeline.getState();

  const cancelInlineEdit = () => parts.videoPlaybackRef.current?.cancelCaptionEdit();

  /**
   * Closes the edit that is open in the preview, which would otherwise write the old words over
   * this change.
   */
  const change = (edit: (cues: CaptionCue[]) => CaptionCue[]) => {
    cancelInlineEdit();
    setAutoCaptions(edit);
  };

  /**
   * Moves the playhead to a caption's block, to the moment at which the caption is fully visible. A
   * playhead that is within the block stays.
   */
  const seekTo = (id: string) => {
    const block = projection.effectiveCaptionRegions.find((shown) => shown.id === id);
    const playheadMs = 1000 * projection.timelinePlayheadTime;
    if (!block || (block.startMs <= playheadMs && playheadMs < block.endMs)) return;
    const { startMs, endMs } = block;
    handleTimelineSeek(Math.min(startMs + CAPTION_TRANSITION_MS, (startMs + endMs) / 2) / 1000);
  };

  /** The caption's block was dragged to this place on the timeline, or one of its edges. */
  const handleCaptionSpanChange = (id: string, span: TimelineSpan) => {
    const block = projection.effectiveCaptionRegions.find((shown) => shown.id === id);
    const from =
      block && projection.mapTimelineSpanToSource({ start: block.startMs, end: block.endMs });
    const to = projection.mapTimelineSpanToSource(span);
    if (!from || !to) return;
    const middleMs = projection.mapTimelineTimeToSourceTime((span.start + span.end) / 2);
    change((cues) => retimeShownPart(cues, id, { from, to, middleMs }, projection.film));
  };

  return {
    handleSelectCaption(id: string | null) {
      if (id === null) {
        timeline.setState({ selectedCaptionId: null });
        leaveSection({ ui }, 'caption');
        return;
      }
      selectRegion({ timeline, ui }, 'caption', id);
      seekTo(id);
    },
    handleBeginCaptionEdit(id: string) {
      cancelInlineEdit();
      timeline.setState({ selectedCaptionId: id });
    },
    handleCaptionTextEdit(id: string, text: string) {
      setAutoCaptions((cues) => editCueText(cues, id, text, projection.film));
    },
    handleCaptionSpanChange,
    /** A time of the ruler was typed at which a caption is to begin or end. */
    handleCaptionRetime(id: string, edge: 'startMs' | 'endMs', timeMs: TimelineMs) {
      const blocks = projection.effectiveCaptionRegions;
      const block = blocks.find((shown) => shown.id === id);
      if (!block) return;
      const [room] = findCommon(findRoom(blocks, block), spanOf(listFilledSpans(projection.film)));
      if (room) handleCaptionSpanChange(id, moveEdge(block, edge, timeMs, room));
    },
    handleCaptionSplit(id: string, sourceMs: number) {
      change((cues) => splitCaptionCueAt(cues, id, sourceMs, projection.film));
    },
    handleCaptionMerge(firstId: string, secondId: string) {
      change((cues) => mergeCaptionCuePair(cues, firstId, secondId, projection.film));
    },
    handleCaptionDelete(id: string) {
      cancelInlineEdit();
      timeline.setState(({ autoCaptions, selectedCaptionId }) => ({
        autoCaptions: removeCaptionCue(autoCaptions, id),
        selectedCaptionId: selectedCaptionId === id ? null : selectedCaptionId,
      }));
    },
    handleCaptionAdded(span: TimelineSpan) {
      const sourceSpan = projection.mapTimelineSpanToSource(span);
      // The timeline shows only a part of a caption whose clips have been taken apart.
      const room = sourceSpan && findRoomForCue(timeline.getState().autoCaptions, sourceSpan);
      if (!room) return;
      const cue = { id: createCaptionId(), ...room, text: '' };
      change((cues) => sortCaptionCues([...cues, cue]));
      selectRegion({ timeline, ui }, 'caption', cue.id);
      seekTo(cue.id);
    },
    handleClearAutoCaptions() {
      const { autoCaptions: cleared, autoCaptionSettings } = timeline.getState();
      timeline.setState({
        autoCaptions: [],
        autoCaptionSettings: { ...autoCaptionSettings, enabled: false },
      });
      if (!autoCaptionSettings.enabled) return;
      // An undo restores only the captions, so showing them in the video is switched on again here.
      const stopWaiting = timeline.subscribe(({ autoCaptions }) => {
        if (autoCaptions.length === 0) return;
        stopWaiting();
        if (autoCaptions.some((cue) => cleared.includes(cue))) {
          setAutoCaptionSettings((settings) => ({ ...settings, enabled: true }));
        }
      });
    },
  };
}

export type CaptionCommands = ReturnType<typeof createCaptionCommands>;
