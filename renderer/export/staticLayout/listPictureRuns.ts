import type { PictureRun } from '../../../bridge/records/staticLayoutExport';
import type { SourceMs } from '../../mediaTiming/clocks';
import type { Film } from '../../mediaTiming/film';
import { MediaDemuxer } from '../../scene/media/MediaDemuxer';
import { PictureTimes } from '../../scene/media/PictureTimes';
import type { StreamingDecoder } from '../../scene/media/StreamingDecoder';

/** Each takes some 80 letters of a command line, and Windows allows 32,000 for all of it. */
const MOST_RUNS = 250;
/** Containers round their times. */
const ROUNDING_MS = 0.2;

interface OpenRun extends PictureRun {
  /** The origin can lie anywhere between these. */
  lowestMs: number;
  highestMs: number;
}

/** Finds the runs in pictures that are told one after another. */
class PictureRuns {
  private readonly runs: OpenRun[] = [];

  /** The picture is seen from this frame on. */
  add(timeMs: SourceMs, frame: number, stepMs: number): void {
    const run = this.runs.at(-1);
    const lowestMs = timeMs - frame * stepMs;
    if (run?.stepMs === stepMs) {
      const lowest = Math.max(run.lowestMs, lowestMs);
      const highest =
        frame === run.firstFrame ? run.highestMs : Math.min(run.highestMs, lowestMs + stepMs);
      if (highest - lowest > 2 * ROUNDING_MS) {
        Object.assign(run, { lastMs: timeMs, lowestMs: lowest, highestMs: highest });
        return;
      }
    }
    const highestMs = Number.POSITIVE_INFINITY;
    this.runs.push({ lastMs: timeMs, stepMs, firstFrame: frame, originMs: 0, lowestMs, highestMs });
  }

  get count(): number {
    return this.runs.length;
  }

  list(): PictureRun[] {
    return this.runs.map(({ lastMs, stepMs, firstFrame, lowestMs, highestMs }) => ({
      ...{ lastMs, stepMs, firstFrame },
      originMs: (lowestMs + Math.min(highestMs, lowestMs + stepMs)) / 2,
    }));
  }
}

/**
 * Which picture each frame of a film shows, exactly as the page would draw it; null when they follow
 * each other so irregularly that the main process can't be told.
 */
export async function listPictureRuns(
  decoder: Pick<StreamingDecoder, 'share' | 'planAll'>,
  film: Film,
  frameRate: number,
): Promise<PictureRun[] | null> {
  const demuxer = MediaDemuxer.join(decoder.share());
  const pictures = new PictureTimes(demuxer, [{ startMs: 0, endMs: Number.POSITIVE_INFINITY }]);
  const runs = new PictureRuns();
  try {
    let picture = await pictures.next();
    for await (const { frame, pictureMs } of decoder.planAll(film, frameRate)) {
      // Pictures that no frame shows go where the next one replaces them.
      for (; picture && picture.timestamp / 1000 <= pictureMs; picture = await pictures.next()) {
        runs.add(picture.timestamp / 1000, frame.index, frame.durationMs * frame.stretch.speed);
      }
      if (runs.count > MOST_RUNS) return null;
    }
    return runs.list();
  } finally {
    pictures.close();
    demuxer.destroy();
  }
}
