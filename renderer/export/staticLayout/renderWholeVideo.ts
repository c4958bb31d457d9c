import { findBridge } from '../../../bridge/page';
import type { GraphicsCardLayout } from '../../../bridge/records/staticLayoutExport';
import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { type Film, fitFilm, getFilmDurationMs } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import { resolveLocalMediaPath } from '../../scene/media/mediaReferences';
import type { FinishedVideo } from '../encode/videoRoute';
import { placeVideo } from '../picture/ExportScene';
import type { FinishingTools } from '../sound/ExportSound';
import type { ExportRendererConfig, VideoExportConfig } from '../types';
import { describeLayout, listTimelineSegments } from './describeLayout';
import { drawBackground, drawSurroundings, writePicture } from './drawSurroundings';
import { findSkipReasons } from './findSkipReasons';
import { describeMotion } from './sampleMotion';

/** The main process has rendered the edit, or why the page has to draw its frames. */
export type WholeVideo =
  | {
      /** Still without its sound. */
      video: FinishedVideo;
      film: Film;
      source: VideoSourceMetadata;
      encoderName: string;
      skipReasons?: undefined;
    }
  | { video: null; skipReasons: string[] };

interface WholeVideoTools extends FinishingTools {
  /** Aborted when the user cancels. */
  signal: AbortSignal;
  /** The system may have a program that lets the graphics card render. */
  hasCardProgram: boolean;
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

/** Has the main process render the whole picture; `film` fits the recording. */
async function renderPicture(
  config: VideoExportConfig,
  film: Film,
  source: VideoSourceMetadata,
  { progress, signal, hasCardProgram }: WholeVideoTools,
): Promise<{ tempPath: string; encoderName: string }> {
  const { width, height, frameRate, bitrate, encodingMode = 'balanced' } = config;
  const look: ExportRendererConfig = {
    ...config,
    videoWidth: source.width,
    videoHeight: source.height,
  };
  const scene = toSceneLayout(look, computeFrameLayout(look));
  const placed = placeVideo(look, scene);
  const { fillsOutput, ...layout } = describeLayout(placed, config, source);
  const pictures: string[] = [];
  const write = async (picture: OffscreenCanvasRenderingContext2D) => {
    const path = await writePicture(picture);
    pictures.push(path);
    return path;
  };

  const { nativeStaticLayoutExport, nativeStaticLayoutExportCancel } = findBridge();
  const sessionId = `quillary-static-layout-${crypto.randomUUID()}`;
  const cancel = () => void nativeStaticLayoutExportCancel?.(sessionId).catch(() => {});
  const stopListening = findBridge().onNativeStaticLayoutExportProgress?.((event) => {
    if (event.sessionId === sessionId) progress.reportFrame(event.currentFrame);
  });
  try {
    const surroundingsPath = fillsOutput
      ? undefined
      : await write(await drawSurroundings(look, placed.shape));
    const graphicsCard: GraphicsCardLayout | undefined = hasCardProgram
      ? {
          usesNvidiaCuda: config.experimentalNvidiaCudaExport === true,
          backgroundPath: await write(await drawBackground(look)),
          borderRadius: placed.shape.radius,
          shadowIntensity: config.showShadow ? config.shadowIntensity : 0,
          ...(await describeMotion(look, scene, film, frameRate)),
        }
      : undefined;
    signal.throwIfAborted();
    signal.addEventListener('abort', cancel);
    progress.start(countFilmFrames(film, frameRate));
    const reply = await nativeStaticLayoutExport?.({
      ...layout,
      ...{ sessionId, width, height, frameRate, bitrate, encodingMode },
      ...{ surroundingsPath, graphicsCard },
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
    await Promise.all(pictures.map(discardFile));
  }
}

export async function renderWholeVideo(
  config: VideoExportConfig,
  tools: WholeVideoTools,
): Promise<WholeVideo> {
  const { meter, signal } = tools;
  const skipReasons = findSkipReasons(config, tools.hasCardProgram);
  if (skipReasons.length > 0) return { video: null, skipReasons };
  const source = await meter.time('metadataLoadMs', () => probeSource(config));
  const film = source && fitFilm(config.film, 1000 * resolveMediaDurationSeconds(source));
  if (!film || countFilmFrames(film, config.frameRate) < 1) {
    return { video: null, skipReasons: ['invalid-layout-or-duration'] };
  }

  const picture = await meter
    .time('decodeLoopMs', () => renderPicture(config, film, source, tools))
    .catch((error) => {
      signal.throwIfAborted();
      console.warn('The main process could not render the video; its frames are drawn.', error);
      return null;
    });
  if (!picture) return { video: null, skipReasons: ['native-static-runtime-failed'] };
  const { tempPath: tempFilePath, encoderName } = picture;
  return { video: { tempFilePath }, film, source, encoderName };
}
