import { findBridge } from '../../../bridge/page';
import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { type Film, fitFilm, getFilmDurationMs } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import { resolveLocalMediaPath } from '../../scene/media/mediaReferences';
import { addSoundWithFfmpeg } from '../encode/BrowserRoute';
import type { FinishedVideo } from '../encode/videoRoute';
import { placeVideo } from '../picture/ExportScene';
import { FRAMES_DONE } from '../progress/ExportProgressMeter';
import { ExportSound, type FinishingTools } from '../sound/ExportSound';
import type { ExportRendererConfig, VideoExportConfig } from '../types';
import { describeLayout, listTimelineSegments } from './describeLayout';
import { writeSurroundings } from './drawSurroundings';
import { findSkipReasons } from './findSkipReasons';

/** The main process has rendered the edit, or why the page has to draw its frames. */
export type WholeVideo =
  | { video: FinishedVideo; encoderName: string; skipReasons?: undefined }
  | { video: null; skipReasons: string[] };

interface WholeVideoTools extends FinishingTools {
  /** Aborted when the user cancels. */
  signal: AbortSignal;
}

const HD_HEIGHT = 720;

async function probeSource({ videoUrl }: VideoExportConfig): Promise<VideoSourceMetadata | null> {
  const reply = await findBridge().probeNativeVideoMetadata?.(resolveLocalMediaPath(videoUrl)!);
  return reply?.success ? reply.metadata : null;
}

async function discardFile(path: string): Promise<void> {
  await findBridge()
    .discardExportedTemp?.(path)
    .catch(() => {});
}

/** Has FFmpeg in the main process render the whole picture; `film` fits the recording. */
async function renderPicture(
  config: VideoExportConfig,
  film: Film,
  source: VideoSourceMetadata,
  { progress, signal }: WholeVideoTools,
): Promise<{ tempPath: string; encoderName: string }> {
  const { width, height, frameRate, bitrate, encodingMode = 'balanced' } = config;
  const look: ExportRendererConfig = {
    ...config,
    videoWidth: source.width,
    videoHeight: source.height,
  };
  const placed = placeVideo(look, toSceneLayout(look, computeFrameLayout(look)));
  const { fillsOutput, ...layout } = describeLayout(placed, config, source);
  const surroundingsPath = fillsOutput ? undefined : await writeSurroundings(look, placed.shape);

  const { nativeStaticLayoutExport, nativeStaticLayoutExportCancel } = findBridge();
  const sessionId = `quillary-static-layout-${crypto.randomUUID()}`;
  const cancel = () => void nativeStaticLayoutExportCancel?.(sessionId).catch(() => {});
  const stopListening = findBridge().onNativeStaticLayoutExportProgress?.((event) => {
    if (event.sessionId === sessionId) progress.reportFrame(event.currentFrame);
  });
  try {
    signal.throwIfAborted();
    signal.addEventListener('abort', cancel);
    progress.start(countFilmFrames(film, frameRate));
    const reply = await nativeStaticLayoutExport?.({
      ...layout,
      ...{ sessionId, width, height, frameRate, bitrate, encodingMode, surroundingsPath },
      // As the browser does, whose frames have to look the same.
      assumedColorSpace: source.height < HD_HEIGHT ? 'smpte170m' : 'bt709',
      inputPath: resolveLocalMediaPath(config.videoUrl)!,
      durationSec: getFilmDurationMs(film) / 1000,
      timelineSegments: listTimelineSegments(film),
    });
    if (reply?.success) return reply;
    throw new Error(reply?.error);
  } finally {
    signal.removeEventListener('abort', cancel);
    stopListening?.();
    if (surroundingsPath) await discardFile(surroundingsPath);
  }
}

export async function renderWholeVideo(
  config: VideoExportConfig,
  tools: WholeVideoTools,
): Promise<WholeVideo> {
  const { meter, progress, signal } = tools;
  const skipReasons = findSkipReasons(config);
  if (skipReasons.length > 0) return { video: null, skipReasons };
  const source = await meter.time('metadataLoadMs', () => probeSource(config));
  const film = source && fitFilm(config.film, 1000 * resolveMediaDurationSeconds(source));
  if (!film || countFilmFrames(film, config.frameRate) < 1) {
    return { video: null, skipReasons: ['invalid-layout-or-duration'] };
  }

  meter.effectiveDurationSec = getFilmDurationMs(film) / 1000;
  const sound = new ExportSound({ ...config, film }, source, tools);
  const closeSound = () => sound.close();
  signal.addEventListener('abort', closeSound);
  try {
    const picture = await meter
      .time('decodeLoopMs', () => renderPicture(config, film, source, tools))
      .catch((error) => {
        signal.throwIfAborted();
        console.warn('The main process could not render the video; its frames are drawn.', error);
        return null;
      });
    if (!picture) return { video: null, skipReasons: ['native-static-runtime-failed'] };
    const { tempPath: tempFilePath, encoderName } = picture;
    meter.frameCount = countFilmFrames(film, config.frameRate);
    const video = await meter
      .time('finalizationMs', async () => {
        progress.reportFinalizing(FRAMES_DONE);
        if (sound.isSilent) return { tempFilePath };
        const options = await sound.prepareForFfmpeg();
        return addSoundWithFfmpeg({ tempFilePath }, options, meter);
      })
      .catch(async (error) => {
        await discardFile(tempFilePath);
        throw error;
      });
    return { video, encoderName };
  } finally {
    signal.removeEventListener('abort', closeSound);
    closeSound();
  }
}
