import { say } from '../../../locales/say';
import { formatTimeRange } from './blockTexts';
import type { TimelineItem } from './timelineItems';

const kindNames = {
  annotation: 'timeline.annotation.label',
  audio: 'timeline.audio.label',
  caption: 'settings.sections.caption',
} as const;

/** What a screen reader says of a block. The labels of clips and zooms tell what they are. */
export function describeBlock({ variant, label, span }: TimelineItem): string {
  const isNamed = variant === 'clip' || variant === 'zoom';
  const kind = isNamed ? null : say(kindNames[variant]);
  return [kind !== label && kind, label, formatTimeRange(span)].filter(Boolean).join(', ');
}
