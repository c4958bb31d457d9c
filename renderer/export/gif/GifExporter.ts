/*
 * Makes a GIF from start to end: the recording is decoded, each film frame is drawn by the
 * `CpuExportRenderer`, and a `GifEncoder` compresses the frames in workers and writes them to a
 * `GifFile`. `run` does the work and registers a closer for each part it opens; `export` calls
 * those closers after success, failure and cancelling alike, and turns errors into a result.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { describeExportFailure } from '../../../bridge/exportFailures';
import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { fitFilm } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { type OnFilmFrame, StreamingDecoder } from '../../scene/media/StreamingDecoder';
import { CpuExportRenderer } from '../picture/CpuExportRenderer';
import { ExportProgressMeter, FRAMES_DONE } from '../progress/ExportProgressMeter';
import type {
  Exporter,
  ExportRendererConfig,
  ExportResult,
  FinishedFile,
  GifExportConfig,
} from '../types';
import { countGifWorkers, GifEncoder } from './GifEncoder';
import { GifFile } from './GifFile';

/** How often a GIF is repeated: 0 stands for ever, and -1 for playing it once. */
export function getGifRepeat(loop: boolean): number {
  return loop ? 0 : -1;
}

/**
 * How long a frame is shown, in hundredths of a second. What a frame loses by rounding the next ones
 * make up for; otherwise a GIF of a minute would be off by seconds.
 */
function getGifFrameDelay(frame: number, frameRate: number): number {
  // At 30 frames per second the ends fall on 3, 7 and 10, so the delays are 3, 4 and 3 and add up
  // exactly.
  const endOf = (index: number) => Math.round((100 * (index + 1)) / frameRate);
  return endOf(frame) - endOf(frame - 1);
}

function buildGifFrameRendererConfig(
  { videoUrl, frameRate, loop, onProgress, ...look }: GifExportConfig,
  source: Pick<VideoSourceMetadata, 'width' | 'height'>,
): ExportRendererConfig {
  // The fields named above stay out. `look` still holds the size of the GIF, while the recording's
  // own size goes in beside it.
  return { ...look, videoWidth: source.width, videoHeight: source.height };
}

/** Turns the edit into an animated GIF. */
export class GifExporter implements Exporter {
  /**
   * Never renewed, so an exporter that was cancelled, even before `export`, can't be used again.
   */
  private readonly abort = new AbortController();

  constructor(private readonly config: GifExportConfig) {}

  async export(): Promise<ExportResult> {
    const closers: (() => void)[] = [];
    const close = () => {
      // `splice(0)` empties the list, so no closer runs twice when both the abort and the
      // `finally` get here.
      for (const closePart of closers.splice(0)) closePart();
    };
    const { signal } = this.abort;
    signal.addEventListener('abort', close);
    try {
      signal.throwIfAborted();
      return { success: true, ...(await this.run((closer) => closers.push(closer))) };
    } catch (error) {
      // Parts closed in the middle of their work fail with errors of their own; after a cancel
      // these all mean the same.
      if (signal.aborted) return { success: false, error: 'Export cancelled' };
      return { success: false, error: errorMessage(error) };
    } finally {
      signal.removeEventListener('abort', close);
      close();
    }
  }

  cancel(): void {
    this.abort.abort();
  }

  private async run(closeLater: (close: () => void) => void): Promise<FinishedFile> {
    const { config } = this;
    const { signal } = this.abort;
    const { frameRate } = config;
    const decoder = new StreamingDecoder();
    closeLater(() => decoder.destroy());
    const source = await decoder.loadMetadata(config.videoUrl);
    signal.throwIfAborted();
    const film = fitFilm(config.film, 1000 * resolveMediaDurationSeconds(source));
    const totalFrames = countFilmFrames(film, frameRate);
    if (totalFrames < 1) {
      throw new Error(describeExportFailure('nothingLeft'));
    }
    const compositor = new CpuExportRenderer(buildGifFrameRendererConfig(config, source));
    closeLater(() => compositor.destroy());
    await compositor.initialize();
    signal.throwIfAborted();
    const file = await GifFile.open();
    // Registered before the signal is checked: if the cancel came while the file was opening, the
    // list had already been emptied, and only the `finally` in `export` can still close this one.
    closeLater(() => file.abort());
    signal.throwIfAborted();

    const progress = new ExportProgressMeter(
      (report) => {
        if (!signal.aborted) config.onProgress?.(report);
      },
      () => ({}),
    );
    let isDrawn = false;
    const encoder = new GifEncoder(file, {
      width: config.width,
      height: config.height,
      repeat: getGifRepeat(config.loop),
      workerCount: countGifWorkers(navigator.hardwareConcurrency),
      onProgress(encodedFrames) {
        // Workers finish frames while others are still being drawn, and those reports would get in
        // the way of the drawing progress. Afterwards 150 of 200 encoded frames are reported as
        // 75.
        if (isDrawn) progress.reportFinalizing((100 * encodedFrames) / totalFrames);
      },
    });
    closeLater(() => encoder.close());

    progress.start(totalFrames);
    const drawFrame: OnFilmFrame = async (picture, frame) => {
      await compositor.renderFrame(picture, frame);
      // Film times are in milliseconds, those of a `VideoFrame` in microseconds.
      const drawn = compositor.takeFrame({ timestamp: 1000 * frame.outputMs });
      // Closes the drawn frame, and settles only once a worker has taken its pixels.
      await encoder.addFrame(drawn, getGifFrameDelay(frame.index, frameRate));
      progress.reportFrame(frame.index + 1);
    };
    await decoder.decodeAll(film, frameRate, drawFrame, config);
    signal.throwIfAborted();
    isDrawn = true;
    progress.reportFinalizing(FRAMES_DONE);
    // Frames may still be in the workers here; this waits for the last one to be written before it
    // ends the file.
    return encoder.finish();
  }
}
