import { SpeakerSimpleSlashIcon, WaveformIcon } from '@phosphor-icons/react';
import { memo } from 'react';
import { useTimelineProjection } from '../editor/EditorProvider';
import { BlockFrame } from './BlockFrame';
import { formatTimeRange } from './items/blockTexts';
import type { AudioItem, ClipItem, TimelineItem } from './items/timelineItems';
import { TimelineItemBlock } from './TimelineItemBlock';
import { useTimeline } from './timelineContext';
import { findHeardParts } from './waveform/findHeardParts';
import { useWaveformPeaks } from './waveform/useWaveformPeaks';

interface BlockProps<Item> {
  item: Item;
  isSelected: boolean;
}

function AudioBlock({ item, isSelected }: BlockProps<AudioItem>) {
  const { peaks } = useWaveformPeaks(item.audioPath);
  const film = useTimelineProjection((projection) => projection.film);
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      sounds={
        peaks
          ? findHeardParts(film, item.span).map((part) => ({
              ...part,
              peaks,
              speed: 1,
              gain: item.audioGain,
              normalize: item.audioNormalize,
            }))
          : []
      }
    />
  );
}

export const Block = memo(function Block({ item, isSelected }: BlockProps<TimelineItem>) {
  return item.variant === 'audio' ? (
    <AudioBlock item={item} isSelected={isSelected} />
  ) : (
    <TimelineItemBlock item={item} isSelected={isSelected} />
  );
});

/** The place of one of the recording's own sounds under a clip. It goes where the clip goes. */
export const SourceAudioBlock = memo(function SourceAudioBlock({
  clip,
  label,
  isSelected,
}: {
  clip: ClipItem;
  label: string;
  isSelected: boolean;
}) {
  const { selection } = useTimeline();
  const Icon = clip.muted ? SpeakerSimpleSlashIcon : WaveformIcon;
  return (
    <BlockFrame
      variant="audio"
      span={clip.span}
      liveId={clip.id}
      isSelected={isSelected}
      label={{
        icon: <Icon size={14} weight="bold" />,
        text: label,
        detail: formatTimeRange(clip.span),
      }}
      isMuted={clip.muted}
      ground="transparent"
      onPointerDown={(event) => {
        event.stopPropagation();
        selection.selectBlock(clip);
      }}
    />
  );
});
