import type { TimelineMapSegment } from '../../../bridge/records/staticLayoutExport';

/** Less than this part of a frame counts as none. */
const rounding = 0.001;

/**
 * An expression for FFmpeg's "setpts" that gives each frame of the recording the time at which the film
 * shows it. Frames that are cut out take the time of the next piece's first frame, where a later frame
 * replaces them: when nothing has moved since, the last of them is the picture to show.
 */
export function buildTimeMap(segments: readonly TimelineMapSegment[], frameRate: number): string {
  const toFrame = (outputMs: number) => Math.ceil((outputMs * frameRate) / 1000 - rounding);
  const terms = segments.map((segment, index) => {
    const { sourceStartMs, sourceEndMs, outputStartMs, outputEndMs, speed } = segment;
    const [first, next] = [toFrame(outputStartMs), toFrame(outputEndMs)];
    const outputStart = (outputStartMs * frameRate) / 1000;
    const perSecond = frameRate / speed;
    const start = sourceStartMs / 1000;
    const place = `clip(${decimal(outputStart)}+(T-${decimal(start)})*${decimal(perSecond)},${first},${next})`;
    // A recording has frames at times of its own: what was cut out must not be seen until the next.
    const isJoint = sourceStartMs > (segments[index - 1]?.sourceEndMs ?? 0) + 1;
    const shown =
      isJoint && speed < 2
        ? `if(lt(T,${decimal(start + 0.95 / perSecond)}),${first},${place})`
        : place;
    return `if(lt(T,${decimal(sourceEndMs / 1000 - 0.001)}),${shown},${next})-${first}`;
  });
  return `(${terms.join('+')})/${decimal(frameRate)}/TB`;
}

/** FFmpeg's expressions know no exponents. */
const decimal = (value: number) => String(Number(value.toFixed(6)));
