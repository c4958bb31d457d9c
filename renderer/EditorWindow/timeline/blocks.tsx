import {
  ArrowUpRightIcon,
  CursorClickIcon,
  DropIcon,
  FilmStripIcon,
  HandPointingIcon,
  type Icon,
  ImageIcon,
  MagnifyingGlassPlusIcon,
  MusicNotesIcon,
  SubtitlesIcon,
  TextTIcon,
  WaveformIcon,
} from '@phosphor-icons/react';
import { memo } from 'react';
import { useI18n } from '../../locales/i18n';
import type { AnnotationType } from '../../project/types';
import { useTimelineProjection } from '../editor/EditorProvider';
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
import { findHeardParts } from './waveform/findHeardParts';
import { useWaveformPeaks } from './waveform/useWaveformPeaks';

interface BlockProps<Item> {
  item: Item;
  isSelected: boolean;
}

export const ZoomBlock = memo(function ZoomBlock({ item, isSelected }: BlockProps<ZoomItem>) {
  const { t } = useI18n();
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
        detail: t(isManual ? 'settings.zoom.modeManual' : 'settings.zoom.modeAuto'),
      }}
    />
  );
});

export const ClipBlock = memo(function ClipBlock({ item, isSelected }: BlockProps<ClipItem>) {
  const { t } = useI18n();
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <FilmStripIcon size={14} weight="bold" />,
        text: t('settings.clip.title'),
        badge: formatSpeedBadge(item.speed),
        detail: formatTimeRange(item.span),
      }}
    />
  );
});

const annotationIcons: Record<AnnotationType, Icon> = {
  text: TextTIcon,
  image: ImageIcon,
  figure: ArrowUpRightIcon,
  blur: DropIcon,
};

export const AnnotationBlock = memo(function AnnotationBlock({
  item,
  isSelected,
}: BlockProps<AnnotationItem>) {
  const AnnotationIcon = annotationIcons[item.type];
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <AnnotationIcon size={14} weight="bold" />,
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
  const film = useTimelineProjection((projection) => projection.film);
  return (
    <TimelineItemBlock
      item={item}
      isSelected={isSelected}
      label={{
        icon: <MusicNotesIcon size={14} weight="bold" />,
        text: item.label,
        detail: formatTimeRange(item.span),
      }}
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
  return (
    <BlockFrame
      variant="audio"
      span={clip.span}
      liveId={clip.id}
      isSelected={isSelected}
      label={{
        icon: <WaveformIcon size={14} weight="bold" />,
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
