import { formatClock } from '../../../locales/formatClock';
import { say, sayNumber, sayTimes } from '../../../locales/say';
import { getBaseName } from '../../../project/fileNames';
import type { AnnotationRegion, AudioRegion, CaptionCue, ZoomDepth } from '../../../project/types';
import { ZOOM_DEPTH_SCALES } from '../../../project/zoomDefaults';

/** How much a zoom magnifies, as it is told to the user. */
export function zoomDepthLabel(depth: number): string {
  return sayTimes(ZOOM_DEPTH_SCALES[depth as ZoomDepth] ?? depth);
}

/** Null for the normal speed, which needs no badge. */
export function formatSpeedBadge(speed: number): string | null {
  return Number.isFinite(speed) && speed > 0 && speed !== 1 ? `${sayNumber(speed, 2, 0)}x` : null;
}

/** 4.5s, and 1:05.3 from a minute on. */
export function formatSpanTime(ms: number): string {
  const tenths = Math.round(ms / 100);
  return tenths < 600 ? `${sayNumber(tenths / 10, 1)}s` : formatClock(ms, 1);
}

export function formatTimeRange({ start, end }: { start: number; end: number }): string {
  return `${formatSpanTime(start)} – ${formatSpanTime(end)}`;
}

/** An emoji is several characters to the browser, and half of one is none. */
const cut = (text: string, longest: number) => {
  const letters = Array.from(text);
  return letters.length > longest ? `${letters.slice(0, longest).join('')}...` : text;
};

export function annotationItemLabel({ type, content }: AnnotationRegion): string {
  if (type === 'image') return say('timeline.annotation.image');
  return type === 'text'
    ? cut(content.trim(), 20) || say('timeline.annotation.empty')
    : say('timeline.annotation.label');
}

export function audioItemLabel({ audioPath }: Pick<AudioRegion, 'audioPath'>): string {
  return getBaseName(audioPath) || say('timeline.audio.label');
}

export function captionItemLabel({ text }: Pick<CaptionCue, 'text'>): string {
  return cut(text.trim(), 24) || say('settings.sections.caption');
}
