/*
 * Has the main process render the picture of an edit in one go, or answers why the page has to
 * draw it. Known skip reasons are looked up first; then the recording is probed and turned into a
 * plan, the sound is checked against that plan, and the render is started with its helper
 * pictures. A stage that turns the edit down yields a skip reason, so that the caller can draw the
 * frames instead. A cancel and a failed sound check are thrown, because drawing wouldn't help with
 * either.
 */
import { findBridge } from '../../../bridge/page';
import type {
  GraphicsCardLayout,
  NativeStaticLayoutResult,
  PictureRun,
} from '../../../bridge/records/staticLayoutExport';
import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import { type Film, fitFilm, getFilmDurationMs } from '../../mediaTiming/film';
import { countFilmFrames } from '../../mediaTiming/filmFrames';
import { resolveMediaDurationSeconds } from '../../mediaTiming/mediaTime';
import { computeFrameLayout, toSceneLayout } from '../../scene/frame/frameLayout';
import { resolveLocalMediaPath } from '../../scene/media/mediaReferences';
import { StreamingDecoder } from '../../scene/media/StreamingDecoder';
import type { FinishedVideo } from '../encode/videoRoute';
import { placeVideo } from '../picture/ExportScene';
import type { FinishingTools } from '../progress/FinishingTools';
import { ExportSound } from '../sound/ExportSound';
import type { ExportRendererConfig, VideoExportConfig } from '../types';
import { describeLayout, listTimelineSegments } from './describeLayout';
import { drawBackground, drawSurroundings, writePicture } from './drawSurroundings';
import { findSkipReasons } from './findSkipReasons';
import { listPictureRuns } from './listPictureRuns';
import { describeMotion } from './sampleMotion';

/** The main process has rendered the edit, or why the page has to draw its frames. */
export type WholeVideo =
  | {
      /** Still without its sound. */
      video: FinishedVideo;
      /**
       * The film after fitting it to the recording, so it can be shorter than the one in the
       * config.
       */
      film: Film;
      source: VideoSourceMetadata;
      encoderName: string;
      /**
       * Declared so that `skipReasons` can be read from either case, while `video` tells the two
       * apart.
       */
      skipReasons?: undefined;
    }
  | { video: null; skipReasons: string[] };

interface WholeVideoTools extends FinishingTools {
  /** Aborted when the user cancels. */
  signal: AbortSignal;
  /** The system may have a program that lets the graphics card render. */
  hasCardProgram: boolean;
}

/** What the page would draw. */
interface PlannedVideo {
  source: VideoSourceMetadata;
  film: Film;
  pictureRuns: PictureRun[];
}

/** Browsers take the colours of a smaller video for those of old television sets, and change them. */
const HD_HEIGHT = 720;

/** The reason when the main process couldn't render the same. */
async function planVideo(
  { videoUrl, ...config }: VideoExportConfig,
  signal: AbortSignal,
): Promise<PlannedVideo | string> {
  const decoder = new StreamingDecoder();
  // After a cancel this runs twice, from the signal and from the `finally`, so destroying the
  // decoder has to bear repetition.
  const stop = () => decoder.destroy();
  signal.addEventListener('abort', stop);
  try {
    const [probed, source] = await Promise.all([
      findBridge().probeNativeVideoMetadata?.(resolveLocalMediaPath(videoUrl)!),
      decoder.loadMetadata(videoUrl),
    ]);
    // The duration comes in seconds and the film counts milliseconds: a recording of 12.5 seconds
    // is fitted as 12500.
    const film = fitFilm(config.film, 1000 * resolveMediaDurationSeconds(source));
    // `probed` is undefined where the bridge has no such call, which is answered like a failed
    // probe. So is a film of less than one frame.
    if (!probed?.success || countFilmFrames(film, config.frameRate) < 1) {
      return 'invalid-layout-or-duration';
    }
    // The default applies only where the probe names no matrix. A recording 720 high then counts
    // as bt709 and passes; one 480 high gets null and is turned down on the next line.
    const { colorMatrix = source.height < HD_HEIGHT ? null : 'bt709' } = probed.metadata;
    if (colorMatrix !== 'bt709') return 'unsupported-source-colors';
    // Needs the metadata loaded above. A null means that the cuts can't be expressed as picture
    // runs.
    const pictureRuns = await listPictureRuns(decoder, film, config.frameRate);
    return pictureRuns ? { source, film, pictureRuns } : 'unsupported-native-trim-timeline';
  } catch (error) {
    // The page says it when it can't read the recording either.
    signal.throwIfAborted();
    // A cancel has been rethrown by now, so what arrives here is a real failure, and it becomes a
    // skip reason.
    console.warn('The main process can’t be told what to render:', error);
    return 'invalid-layout-or-duration';
  } finally {
    signal.removeEventListener('abort', stop);
    stop();
  }
}

/**
 * Deleting is best effort: a rejected call is swallowed, so that it can't replace the result or
 * the error of the render. Without the bridge's call the whole chain is skipped, `catch` included.
 */
async function discardFile(path: string): Promise<void> {
  await findBridge()
    .discardExportedTemp?.(path)
    .catch(() => {});
}

/** Has the main process render the whole picture. */
async function renderPicture(
  config: VideoExportConfig,
  { film, source, pictureRuns }: PlannedVideo,
  { progress, signal, hasCardProgram }: WholeVideoTools,
): Promise<Extract<NativeStaticLayoutResult, { success: true }>> {
  const { width, height, frameRate, bitrate, encodingMode = 'balanced' } = config;
  // The fitted film replaces the one from the config, so that layout, pictures and motion are
  // worked out for the same frames as the plan.
  const look: ExportRendererConfig = {
    ...config,
    film,
    videoWidth: source.width,
    videoHeight: source.height,
  };
  const scene = toSceneLayout(look, computeFrameLayout(look));
  const { shape, sourceCrop, fillsOutput } = describeLayout(
    placeVideo(look, scene),
    config,
    source,
  );
  // Paths are noted as soon as their file is written, so the `finally` can delete the first
  // picture even when making the second one fails.
  const pictures: string[] = [];
  const write = async (picture: OffscreenCanvasRenderingContext2D) => {
    const path = await writePicture(picture);
    pictures.push(path);
    return path;
  };

  const { nativeStaticLayoutExport, nativeStaticLayoutExportCancel } = findBridge();
  // Ties the progress events and the cancel call to this one render.
  const sessionId = `quillary-static-layout-${crypto.randomUUID()}`;
  const cancel = () => void nativeStaticLayoutExportCancel?.(sessionId).catch(() => {});
  // Subscribed before the render is asked for, so no early event is missed. Events of other
  // sessions are dropped, and so is frame 0, which would report nothing done.
  const stopListening = findBridge().onNativeStaticLayoutExportProgress?.((event) => {
    if (event.sessionId === sessionId && event.currentFrame > 0) {
      progress.reportFrame(event.currentFrame);
    }
  });
  try {
    // A recording that covers the whole output leaves nothing around it to draw, so no picture is
    // written.
    const surroundingsPath = fillsOutput
      ? undefined
      : await write(await drawSurroundings(look, shape));
    // Made only where such a program may exist, since it costs another picture and a pass over the
    // film's frames.
    const graphicsCard: GraphicsCardLayout | undefined = hasCardProgram
      ? {
          usesNvidiaCuda: config.experimentalNvidiaCudaExport === true,
          backgroundPath: await write(await drawBackground(look)),
          borderRadius: shape.radius,
          shadowIntensity: config.showShadow ? config.shadowIntensity : 0,
          ...(await describeMotion(look, scene, film, frameRate)),
        }
      : undefined;
    // Drawing the pictures takes time in which the user may have cancelled. A listener added to a
    // signal that is already aborted never fires, so this check has to stand directly before it,
    // with no await between them.
    signal.throwIfAborted();
    signal.addEventListener('abort', cancel);
    progress.start(countFilmFrames(film, frameRate));
    progress.reportPreparing();
    // Where the bridge lacks this call the reply is undefined, which the lines below treat as a
    // failure.
    const reply = await nativeStaticLayoutExport?.({
      ...{ offsetX: shape.x, offsetY: shape.y, sourceCrop },
      ...{ contentWidth: shape.width, contentHeight: shape.height },
      ...{ sessionId, width, height, frameRate, bitrate, encodingMode },
      ...{ surroundingsPath, graphicsCard },
      allowsSoftware: config.backendPreference === 'vazeza',
      ...{ pictureRuns, sourceWidth: source.width, sourceHeight: source.height },
      inputPath: resolveLocalMediaPath(config.videoUrl)!,
      durationSec: getFilmDurationMs(film) / 1000,
      timelineSegments: listTimelineSegments(film),
    });
    if (reply?.success) return reply;
    // `renderWholeVideo` catches this and turns it into a skip reason, so the message ends up in
    // the console.
    throw new Error(reply?.error);
  } finally {
    signal.removeEventListener('abort', cancel);
    stopListening?.();
    // The main process reads these files while it renders, so they are deleted only after it has
    // answered, whether it succeeded or not.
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
  // A string is the reason for turning the edit down, an object is the plan.
  const plan = await meter.time('metadataLoadMs', () => planVideo(config, signal));
  if (typeof plan === 'string') return { video: null, skipReasons: [plan] };
  // Stands outside the `catch` below on purpose: sound that can't be made rejects the call before
  // the long render starts. It is checked with the fitted film, the one that will be heard.
  await new ExportSound({ ...config, film: plan.film }, plan.source, tools).check();

  const picture = await meter
    .time('decodeLoopMs', () => renderPicture(config, plan, tools))
    .catch((error) => {
      // A cancel also makes the render fail. Without this line it would look like a skip reason,
      // and the caller would start to draw.
      signal.throwIfAborted();
      console.warn('The main process could not render the video; its frames are drawn.', error);
      return null;
    });
  if (!picture) return { video: null, skipReasons: ['native-static-runtime-failed'] };
  const { tempPath: tempFilePath, encoderName, metrics } = picture;
  meter.stages.ffmpegAudioMuxBreakdown = metrics;
  const { film, source } = plan;
  return { video: { tempFilePath }, film, source, encoderName };
}
