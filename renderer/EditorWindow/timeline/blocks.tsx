import {
  CursorClickIcon,
  FilmStripIcon,
  HandPointingIcon,
  MagnifyingGlassPlusIcon,
  MusicNotesIcon,
  SubtitlesIcon,
  TextTIcon,
  WaveformIcon,
} from '@phosphor-icons/react';
import { memo } from 'react';
import { useTimelineState } from '../document/EditorStoresProvider';
import { getClipTrackSettings } from '../scene/audio/sourceTrackSettings';
import { BlockFrame } from './BlockFrame';
import { formatSpeedBadge, formatTimeRange, zoomDepthLabel } from './items/blockTexts';
import type {
  AnnotationItem,
  AudioItem,
  CaptionItem,
  ClipItem,
  ZoomItem,
} from './items/timelineItems';
import { TimelineItemBlock } from './TimelineItemBlock';
import { useTimeline } from './timelineContext';
import type { SourceAudioTrack } from './waveform/useSourceAudioTracks';
import { useWaveformPeaks } from './waveform/useWaveformPeaks';

interface BlockProps<Item> {
  item: Item;
  isSelected: boolean;
}

export const ZoomBlock = memo(function ZoomBlock({ item, isSelected }: BlockProps<ZoomItem>) {
  const isManual = item.zoomMode === 'manual';
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <MagnifyingGlassPlusIcon size={14} weight="bold" />,
        text: zoomDepthLabel(item.zoomDepth),
        detailIcon: isManual ? (
          <HandPointingIcon size={10} />
        ) : (
          <CursorClickIcon size={10} weight="fill" />
        ),
        detail: isManual ? 'Manual' : 'Auto',
      }}
    />
  );
});

export const ClipBlock = memo(function ClipBlock({ item, isSelected }: BlockProps<ClipItem>) {
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <FilmStripIcon size={14} weight="bold" />,
        text: 'Clip',
        badge: formatSpeedBadge(item.speed),
        detail: formatTimeRange(item.span),
      }}
    />
  );
});

export const AnnotationBlock = memo(function AnnotationBlock({
  item,
  isSelected,
}: BlockProps<AnnotationItem>) {
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <TextTIcon size={14} weight="bold" />,
        text: item.label,
        detail: formatTimeRange(item.span),
      }}
    />
  );
});

export const CaptionBlock = memo(function CaptionBlock({
  item,
  isSelected,
}: BlockProps<CaptionItem>) {
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <SubtitlesIcon size={14} weight="bold" />,
        text: item.label,
        detail: formatTimeRange(item.span),
      }}
    />
  );
});

export const AudioBlock = memo(function AudioBlock({ item, isSelected }: BlockProps<AudioItem>) {
  const { peaks } = useWaveformPeaks(item.audioPath);
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <MusicNotesIcon size={14} weight="bold" />,
        text: item.label,
        detail: formatTimeRange(item.span),
      }}
      sound={
        peaks && {
          peaks,
          startMs: 0,
          speed: 1,
          gain: item.audioGain,
          normalize: item.audioNormalize,
        }
      }
    />
  );
});

/** What one of the recording's own sounds is like under a clip. It goes where the clip goes. */
export const SourceAudioBlock = memo(function SourceAudioBlock({
  clip,
  track,
  isSelected,
}: {
  clip: ClipItem;
  track: SourceAudioTrack;
  isSelected: boolean;
}) {
  const { selection } = useTimeline();
  const level = useTimelineState((state) => getClipTrackSettings(state, clip.id)[track.id]);
  return (
    <BlockFrame
      variant="audio"
      span={clip.span}
      liveId={clip.id}
      isSelected={isSelected}
      label={{
        icon: <WaveformIcon size={14} weight="bold" />,
        text: track.label,
        detail: formatTimeRange(clip.span),
      }}
      sound={{
        peaks: track.peaks,
        startMs: clip.sourceSpan.start - track.delayMs,
        speed: clip.speed,
        gain: Math.min(1, level?.volume ?? 1),
        normalize: level?.normalize ?? false,
      }}
      isMuted={clip.muted}
      onPointerDown={(event) => {
        event.stopPropagation();
        selection.selectBlock(clip);
      }}
    />
  );
});
