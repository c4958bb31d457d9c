import type {
  NativeStaticLayoutRequest,
  TimelineMapSegment,
} from '../../../bridge/records/staticLayoutExport';
import type { Film } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { Rect, RoundedRect } from '../../scene/geometry';

const floorEven = (value: number) => 2 * Math.floor(value / 2);
const ceilEven = (value: number) => 2 * Math.ceil(value / 2);
/** Less than this part of a pixel comes from computing. */
const ROUNDING_PX = 0.01;

/**
 * The smallest place for the video that fills its shape: encoded pictures share their colours between
 * two pixels, so that it can only lie at even ones.
 */
function coverShape(shape: Rect, width: number, height: number) {
  const offsetX = Math.max(0, floorEven(shape.x + ROUNDING_PX));
  const offsetY = Math.max(0, floorEven(shape.y + ROUNDING_PX));
  const right = Math.min(width, ceilEven(shape.x + shape.width - ROUNDING_PX));
  const bottom = Math.min(height, ceilEven(shape.y + shape.height - ROUNDING_PX));
  return { offsetX, offsetY, contentWidth: right - offsetX, contentHeight: bottom - offsetY };
}

type Place = ReturnType<typeof coverShape>;

/** The part of the recording that lies at the place; nothing when that is all of it. */
function findSourceCrop(
  picture: Rect,
  { offsetX, offsetY, contentWidth, contentHeight }: Place,
  source: { width: number; height: number },
): NativeStaticLayoutRequest['sourceCrop'] {
  const scale = source.width / picture.width;
  const toSource = (value: number, limit: number) => clamp(Math.round(value * scale), 0, limit);
  const x = toSource(offsetX - picture.x, source.width);
  const y = toSource(offsetY - picture.y, source.height);
  const width = toSource(offsetX + contentWidth - picture.x, source.width) - x;
  const height = toSource(offsetY + contentHeight - picture.y, source.height) - y;
  const isWhole = width > source.width - 4 && height > source.height - 4;
  return isWhole ? undefined : { x, y, width, height };
}

/** Where the video lies, and what of it is seen there. */
export function describeLayout(
  { shape, picture }: { shape: RoundedRect; picture: Rect },
  output: { width: number; height: number },
  source: { width: number; height: number },
) {
  const place = coverShape(shape, output.width, output.height);
  const fillsOutput =
    shape.radius <= 0.5 &&
    place.contentWidth === output.width &&
    place.contentHeight === output.height &&
    output.width - shape.width < 1 &&
    output.height - shape.height < 1;
  return { ...place, sourceCrop: findSourceCrop(picture, place, source), fillsOutput };
}

export function listTimelineSegments({ stretches }: Film): TimelineMapSegment[] {
  return stretches.map(({ startMs, endMs, speed, outputStartMs }) => ({
    sourceStartMs: startMs,
    sourceEndMs: endMs,
    outputStartMs,
    outputEndMs: outputStartMs + (endMs - startMs) / speed,
    speed,
  }));
}
