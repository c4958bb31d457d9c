import type {
  NativeStaticLayoutRequest,
  TimelineMapSegment,
} from '../../../bridge/records/staticLayoutExport';
import type { Film } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { Rect, RoundedRect } from '../../scene/geometry';

const roundToEven = (value: number) => 2 * Math.round(value / 2);

/** The part of the recording that is seen; nothing when that is all of it. */
function findSourceCrop(
  { shape, picture }: { shape: Rect; picture: Rect },
  source: { width: number; height: number },
): NativeStaticLayoutRequest['sourceCrop'] {
  const scale = source.width / picture.width;
  const toSource = (value: number, limit: number) => clamp(Math.round(value * scale), 0, limit);
  const x = toSource(shape.x - picture.x, source.width);
  const y = toSource(shape.y - picture.y, source.height);
  const width = toSource(shape.x + shape.width - picture.x, source.width) - x;
  const height = toSource(shape.y + shape.height - picture.y, source.height) - y;
  const isWhole = width === source.width && height === source.height;
  return isWhole ? undefined : { x, y, width, height };
}

/**
 * Where the video lies, and what of it is seen there. Encoded pictures share their colours between two pixels,
 * so that its edges can only be at even ones. A window that is shown in its own size keeps it.
 */
export function describeLayout(
  placed: { shape: RoundedRect; picture: Rect },
  output: { width: number; height: number },
  source: { width: number; height: number },
) {
  const { radius, ...exact } = placed.shape;
  const [x, y] = [roundToEven(exact.x), roundToEven(exact.y)];
  const width = roundToEven(exact.x + exact.width) - x;
  const height = roundToEven(exact.y + exact.height) - y;
  return {
    shape: { x, y, width, height, radius },
    sourceCrop: findSourceCrop(placed, source),
    fillsOutput: radius <= 0.5 && width === output.width && height === output.height,
  };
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
