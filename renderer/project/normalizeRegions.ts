import {
  DEFAULT_ANNOTATION_POSITION,
  DEFAULT_ANNOTATION_SIZE,
  DEFAULT_ANNOTATION_STYLE,
  DEFAULT_BLUR_INTENSITY,
  DEFAULT_FIGURE_DATA,
} from './annotationDefaults';
import { clamp } from './clamp';
import { normalizeCropRegion } from './cropRegion';
import { isOneOf } from './oneOf';
import { isFiniteNumber, isRecord, readNumber, readRecord, type UnknownRecord } from './readValue';
import {
  ANNOTATION_TYPES,
  type AnnotationRegion,
  type AudioRegion,
  type CaptionCue,
  type CaptionWord,
  type ClipRegion,
  type CutOffRegions,
  type Region,
  type SpeedRegion,
  type TrimRegion,
  ZOOM_DEPTHS,
  ZOOM_MODES,
  type ZoomDepth,
  type ZoomRegion,
} from './types';

/** Older projects store zooms without a depth; they were drawn at this one. */
const STORED_ZOOM_FALLBACK_DEPTH: ZoomDepth = 3;
const SPEEDS = [0.25, 0.5, 0.75, 1.25, 1.5, 1.75, 2];

function normalizeSpan(stored: UnknownRecord): { startMs: number; endMs: number } {
  const start = isFiniteNumber(stored.startMs) ? Math.round(stored.startMs) : 0;
  const end = isFiniteNumber(stored.endMs) ? Math.round(stored.endMs) : start + 1000;
  const startMs = Math.max(0, Math.min(start, end));
  return { startMs, endMs: Math.max(startMs + 1, end) };
}

/** Reads a stored list; an entry that can't be identified is dropped. */
function readRegions<Kind extends Region>(
  list: unknown,
  read: (region: Region, stored: UnknownRecord, index: number) => Kind,
): Kind[] {
  if (!Array.isArray(list)) return [];
  return list
    .filter((entry): entry is UnknownRecord & { id: string } => {
      return isRecord(entry) && typeof entry.id === 'string';
    })
    .map((stored, index) => read({ id: stored.id, ...normalizeSpan(stored) }, stored, index));
}

function optionalText<Key extends string>(key: Key, value: unknown): { [K in Key]?: string } {
  return (typeof value === 'string' ? { [key]: value } : {}) as { [K in Key]?: string };
}

const readTrackIndex = (value: unknown) =>
  isFiniteNumber(value) ? Math.max(0, Math.floor(value)) : 0;

/**
 * How the editor has placed a region, if the file tells: beside it stands the place in the picture as it
 * was cropped last, for earlier versions of the program.
 */
const readPlaced = (stored: UnknownRecord): UnknownRecord =>
  isRecord(stored.asPlaced)
    ? // What was never a blur has no strength of its own: the one beside it counts in the other crop.
      { ...stored, blurIntensity: undefined, ...stored.asPlaced }
    : stored;

/**
 * `cropRegion` is the project's crop. In older projects the focus counts in the cropped picture.
 */
export function normalizeZoomRegions(list: unknown, cropRegion?: unknown): ZoomRegion[] {
  return readRegions(list, (region, stored) => {
    const { depth, focus, placedIn, mode } = readPlaced(stored);
    const { cx, cy } = readRecord(focus);
    return {
      ...region,
      depth: isOneOf(ZOOM_DEPTHS, depth) ? depth : STORED_ZOOM_FALLBACK_DEPTH,
      focus: { cx: readNumber(cx, 0, 1, 0.5), cy: readNumber(cy, 0, 1, 0.5) },
      placedIn: normalizeCropRegion(isRecord(placedIn) ? placedIn : cropRegion),
      ...(isOneOf(ZOOM_MODES, mode) ? { mode } : {}),
    };
  });
}

export function normalizeTrimRegions(list: unknown): TrimRegion[] {
  return readRegions(list, (region) => region);
}

export function normalizeClipRegions(list: unknown): ClipRegion[] {
  return readRegions(list, (region, { sourceStartMs, speed, muted, showSourceAudio }) => ({
    ...region,
    ...(isFiniteNumber(sourceStartMs)
      ? { sourceStartMs: Math.max(0, Math.round(sourceStartMs)) }
      : {}),
    speed: isFiniteNumber(speed) ? speed : 1,
    muted: muted === true,
    showSourceAudio: showSourceAudio !== false,
  }));
}

export function normalizeSpeedRegions(list: unknown): SpeedRegion[] {
  return readRegions(list, (region, { speed }) => ({
    ...region,
    speed: isOneOf(SPEEDS, speed) ? speed : 1.5,
  }));
}

/**
 * The largest size, in percent of the visible picture, that covers the whole recording: a crop may
 * leave a hundredth of it.
 */
const WHOLE_RECORDING_PERCENT = 10_000;

/**
 * `cropRegion` is the project's crop. In older projects annotations are placed in the cropped
 * picture.
 */
export function normalizeAnnotationRegions(
  list: unknown,
  cropRegion?: unknown,
): AnnotationRegion[] {
  return readRegions(list, (region, entry, index) => {
    const stored = readPlaced(entry);
    const position = readRecord(stored.position);
    const size = readRecord(stored.size);
    // An annotation with `placedIn` can lie outside of the picture, after another crop.
    const isAnywhere = isRecord(stored.placedIn);
    const [first, last] = isAnywhere
      ? [-WHOLE_RECORDING_PERCENT, WHOLE_RECORDING_PERCENT]
      : [0, 100];
    const [smallest, largest] = isAnywhere ? [0.01, 2 * WHOLE_RECORDING_PERCENT] : [1, 200];
    return {
      ...region,
      type: isOneOf(ANNOTATION_TYPES, stored.type) ? stored.type : 'text',
      content: typeof stored.content === 'string' ? stored.content : '',
      ...optionalText('textContent', stored.textContent),
      ...optionalText('imageContent', stored.imageContent),
      position: {
        x: readNumber(position.x, first, last, DEFAULT_ANNOTATION_POSITION.x),
        y: readNumber(position.y, first, last, DEFAULT_ANNOTATION_POSITION.y),
      },
      size: {
        width: readNumber(size.width, smallest, largest, DEFAULT_ANNOTATION_SIZE.width),
        height: readNumber(size.height, smallest, largest, DEFAULT_ANNOTATION_SIZE.height),
      },
      style: { ...DEFAULT_ANNOTATION_STYLE, ...readRecord(stored.style) },
      placedIn: normalizeCropRegion(isAnywhere ? stored.placedIn : cropRegion),
      zIndex: isFiniteNumber(stored.zIndex) ? stored.zIndex : index + 1,
      ...(stored.figureData
        ? { figureData: { ...DEFAULT_FIGURE_DATA, ...readRecord(stored.figureData) } }
        : {}),
      blurIntensity: readNumber(stored.blurIntensity, 1, 100, DEFAULT_BLUR_INTENSITY),
      ...optionalText('blurColor', stored.blurColor),
      trackIndex: readTrackIndex(stored.trackIndex),
    };
  });
}

export function normalizeAudioRegions(list: unknown): AudioRegion[] {
  return readRegions(list, (region, { audioPath, volume, normalize, trackIndex }) => ({
    ...region,
    audioPath: typeof audioPath === 'string' ? audioPath : '',
    volume: readNumber(volume, 0, 1, 1),
    normalize: Boolean(normalize),
    trackIndex: readTrackIndex(trackIndex),
  }));
}

/**
 * `edit` is the stored edit that they belong to. An image is large, so it is stored once: what was cut off has
 * the one of what is left.
 */
export function normalizeCutOffRegions(value: unknown, edit: UnknownRecord): CutOffRegions {
  const stored = readRecord(value);
  const annotations = normalizeAnnotationRegions(stored.annotationRegions, edit.cropRegion);
  const hasLostImage = ({ type, content }: AnnotationRegion) => type === 'image' && content === '';
  const left = annotations.some(hasLostImage)
    ? normalizeAnnotationRegions(edit.annotationRegions)
    : [];
  return {
    zoomRegions: normalizeZoomRegions(stored.zoomRegions, edit.cropRegion),
    annotationRegions: annotations.map((part) => {
      const whole = hasLostImage(part) && left.find(({ id }) => id === part.id);
      return whole ? { ...part, content: whole.content, imageContent: whole.imageContent } : part;
    }),
    audioRegions: normalizeAudioRegions(stored.audioRegions),
  };
}

function readWords(list: unknown, cue: Region): CaptionWord[] {
  if (!Array.isArray(list)) return [];
  const words: CaptionWord[] = [];
  for (const stored of list) {
    if (!isRecord(stored) || typeof stored.text !== 'string') continue;
    const text = stored.text.trim();
    if (!text) continue;
    const start = isFiniteNumber(stored.startMs) ? Math.round(stored.startMs) : cue.startMs;
    const end = isFiniteNumber(stored.endMs) ? Math.round(stored.endMs) : start + 1;
    const startMs = clamp(start, cue.startMs, cue.endMs - 1);
    words.push({
      text,
      startMs,
      endMs: clamp(end, startMs + 1, cue.endMs),
      ...(stored.leadingSpace ? { leadingSpace: true } : {}),
      ...(stored.startsLine ? { startsLine: true } : {}),
    });
  }
  return words;
}

/** The text holds where its words have been put in another order. */
export function normalizeCaptionCues(list: unknown): CaptionCue[] {
  return readRegions(list, (region, stored) => {
    const words = readWords(stored.words, region);
    const text = typeof stored.text === 'string' ? stored.text.trim() : '';
    const isTimed =
      words
        .map((word) => word.text)
        .join('')
        .replace(/\s/g, '') === text.replace(/\s/g, '');
    return { ...region, text, ...(words.length > 0 && isTimed ? { words } : {}) };
  }).filter((cue) => cue.text !== '');
}
