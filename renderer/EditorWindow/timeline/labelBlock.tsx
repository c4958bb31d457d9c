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
} from '@phosphor-icons/react';
import { say } from '../../locales/say';
import type { BlockLabel } from './BlockFrame';
import { formatSpeedBadge, formatTimeRange, zoomDepthLabel } from './items/blockTexts';
import type { AnnotationItem, TimelineItem } from './items/timelineItems';

const ICONS: Record<Exclude<TimelineItem['variant'], 'annotation'> | AnnotationItem['type'], Icon> =
  {
    zoom: MagnifyingGlassPlusIcon,
    clip: FilmStripIcon,
    audio: MusicNotesIcon,
    caption: SubtitlesIcon,
    text: TextTIcon,
    image: ImageIcon,
    figure: ArrowUpRightIcon,
    blur: DropIcon,
  };

/** What a block shows of itself. */
export function labelBlock(item: TimelineItem): BlockLabel {
  const ItemIcon = ICONS[item.variant === 'annotation' ? item.type : item.variant];
  const icon = <ItemIcon size={14} weight="bold" />;
  if (item.variant === 'zoom') {
    const isManual = item.zoomMode === 'manual';
    return {
      icon,
      text: zoomDepthLabel(item.zoomDepth),
      detailIcon: isManual ? (
        <HandPointingIcon size={10} />
      ) : (
        <CursorClickIcon size={10} weight="fill" />
      ),
      detail: say(isManual ? 'settings.zoom.modeManual' : 'settings.zoom.modeAuto'),
    };
  }
  const detail = formatTimeRange(item.span);
  if (item.variant !== 'clip') return { icon, text: item.label, detail };
  return { icon, text: say('settings.clip.title'), badge: formatSpeedBadge(item.speed), detail };
}
