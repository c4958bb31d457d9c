import { useEffect } from 'react';
import { getClipTrackSettings } from '../../scene/audio/clipTrackSettings';
import { useTimelineState } from '../document/EditorStoresProvider';
import type { ClipItem } from './items/timelineItems';
import { useLiveEdit, useVisibleRange } from './timelineContext';
import { placeSpan } from './view/placeSpan';
import { placeWaveform } from './waveform/placeWaveform';
import type { SourceAudioTrack } from './waveform/useSourceAudioTracks';
import { WaveformCanvas } from './waveform/WaveformCanvas';
import { waveformPeakGenerator } from './waveform/WaveformPeakGenerator';

/** The canvas reaches as far out as the blocks can be seen. */
const MARGIN_PX = 20;
/** Who moves along the timeline looks at a place when he stays there for so long. */
const REST_MS = 200;

/**
 * One of the recording's own sounds under all clips, seen through their blocks. There may be hundreds
 * of clips, and a canvas for each would be slow.
 */
export function SourceWaveforms({
  clips,
  track,
}: {
  clips: readonly ClipItem[];
  track: SourceAudioTrack;
}) {
  const view = useVisibleRange();
  const live = useLiveEdit((edit) => edit?.blocks);
  const byClip = useTimelineState((state) => state.sourceAudioTrackSettingsByClip);
  const defaults = useTimelineState((state) => state.defaultSourceAudioTrackSettings);
  const settings = {
    sourceAudioTrackSettingsByClip: byClip,
    defaultSourceAudioTrackSettings: defaults,
  };
  /** A clip whose start is dragged shows other footage there; a moved one takes its own along. */
  const findSourceStart = ({ id, span, sourceSpan, speed }: ClipItem) => {
    const held = live?.get(id)?.span ?? span;
    const isResized = Math.abs(held.end - held.start - (span.end - span.start)) >= 1;
    return sourceSpan.start + (isResized ? (held.start - span.start) * speed : 0);
  };
  const isHeld = (clip: ClipItem) => Number(live?.has(clip.id) ?? false);
  const fromBelow = live ? clips.toSorted((a, b) => isHeld(a) - isHeld(b)) : clips;
  const waveforms = fromBelow.flatMap((clip) => {
    const place = placeSpan(view, live?.get(clip.id)?.span ?? clip.span);
    if (!place) return [];
    const level = getClipTrackSettings(settings, clip.id)[track.id];
    const sound = {
      peaks: track.peaks,
      startMs: findSourceStart(clip) - track.delayMs,
      speed: clip.speed,
      gain: Math.min(1, level?.volume ?? 1),
      normalize: level?.normalize ?? false,
    };
    return [placeWaveform(sound, place, place.left + MARGIN_PX)];
  });
  const seenMs = waveforms[0]?.startMs ?? 0;
  useEffect(() => {
    const timer = setTimeout(() => waveformPeakGenerator.look(track.peaks, seenMs), REST_MS);
    return () => clearTimeout(timer);
  }, [track.peaks, seenMs]);
  return (
    <WaveformCanvas
      waveforms={waveforms}
      className="-left-5 h-[85%] w-[calc(100%+40px)] inset-y-[7.5%] [--kind:var(--track-audio)]"
    />
  );
}
