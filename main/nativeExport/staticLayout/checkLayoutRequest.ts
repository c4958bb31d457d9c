/*
 * Checks a page's layout request before any of it is used, and throws at the first thing that does
 * not fit. Size, duration and rates come first, then the place of the video and its crop, and last
 * the timeline and the picture runs. The timeline is compared with the duration, which is
 * therefore checked before it.
 */
import { describeExportFailure } from '../../../bridge/exportFailures';
import type {
  NativeStaticLayoutRequest,
  PictureRun,
  TimelineMapSegment,
} from '../../../bridge/records/staticLayoutExport';

/**
 * Number.isFinite does not convert, so a numeric string such as '5' is refused, as are NaN and
 * infinity.
 */
const isPositive = (value: unknown) => Number.isFinite(value) && Number(value) > 0;
const isPlace = (value: unknown) => Number.isInteger(value) && Number(value) >= 0;
const isEven = (value: unknown) => isPlace(value) && Number(value) % 2 === 0;

/** How far the times of a film may lie apart that belong together. */
const toleranceMs = 2;

/**
 * Segments must come in order, without overlap in the source and without gaps in the output. Gaps
 * in the source are allowed, as those are the cuts.
 */
function checkTimeline(segments: readonly TimelineMapSegment[], durationSec: number) {
  if (!Array.isArray(segments) || segments.length === 0) {
    throw new Error('Native timeline map is missing');
  }
  // Starting from zero makes the first segment's output begin at 0 as well, within the tolerance.
  let previous = { sourceEndMs: 0, outputEndMs: 0 };
  for (const { sourceStartMs, sourceEndMs, outputStartMs, outputEndMs, speed } of segments) {
    const lengthMs = sourceEndMs - sourceStartMs;
    const outputMs = outputEndMs - outputStartMs;
    const isUsable =
      [sourceStartMs, sourceEndMs, outputStartMs, outputEndMs].every(Number.isFinite) &&
      [speed, lengthMs, outputMs].every(isPositive);
    if (!isUsable || sourceStartMs < previous.sourceEndMs - toleranceMs) {
      throw new Error('Native timeline map contains an invalid segment');
    }
    if (Math.abs(outputStartMs - previous.outputEndMs) > toleranceMs) {
      throw new Error('Native timeline map output ranges must be contiguous');
    }
    // At speed 2, a source length of 1000 ms must fill 500 ms of output, give or take 2 ms.
    if (Math.abs(lengthMs / speed - outputMs) > toleranceMs) {
      throw new Error('Native timeline map segment speed does not match its output duration');
    }
    previous = { sourceEndMs, outputEndMs };
  }
  // The last segment's end is compared in seconds, with 50 ms to spare.
  if (Math.abs(previous.outputEndMs / 1000 - durationSec) > 0.05) {
    throw new Error('Native timeline map duration does not match the export duration');
  }
}

function checkPictureRuns(runs: readonly PictureRun[]) {
  const isUsable = ({ lastMs, originMs, stepMs, firstFrame }: PictureRun) =>
    [lastMs, originMs].every(Number.isFinite) && isPositive(stepMs) && isPlace(firstFrame);
  if (!Array.isArray(runs) || runs.length === 0 || !runs.every(isUsable)) {
    throw new Error('Native static layout export requires to know which pictures are shown');
  }
}

/** The numbers come from a page and end up in a command line. */
export function checkLayoutRequest(request: NativeStaticLayoutRequest) {
  const { width, height, durationSec, frameRate, bitrate, sourceCrop: crop } = request;
  const { contentWidth, contentHeight, offsetX, offsetY } = request;
  // Zero counts as even, so the sizes must pass isPositive too.
  if (!isPositive(width) || !isPositive(height) || !isEven(width) || !isEven(height)) {
    throw new Error(`Native static layout ${describeExportFailure('oddSize')}`);
  }
  if (!isPositive(durationSec)) {
    throw new Error('Native static layout export requires a positive duration');
  }
  if (!isPositive(frameRate) || !isPositive(bitrate)) {
    throw new Error('Native static layout export requires a usable frame rate and bit rate');
  }
  // Offsets may be zero but not negative. With a width of 1920, an offset of 200 leaves room for
  // content of at most 1720.
  const isInside =
    [contentWidth, contentHeight, offsetX, offsetY].every(isEven) &&
    contentWidth > 0 &&
    contentHeight > 0 &&
    offsetX + contentWidth <= width &&
    offsetY + contentHeight <= height;
  // A missing crop is fine. A given one needs whole numbers and an area above zero, though it is
  // not compared with the source size here.
  const isCropUsable =
    [request.sourceWidth, request.sourceHeight].every(isPositive) &&
    (!crop ||
      ([crop.x, crop.y, crop.width, crop.height].every(isPlace) && crop.width * crop.height > 0));
  if (!isInside || !isCropUsable) {
    throw new Error('Native static layout export requires the video to lie inside the picture');
  }
  checkTimeline(request.timelineSegments, durationSec);
  checkPictureRuns(request.pictureRuns);
}
