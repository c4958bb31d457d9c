/*
 * Renders a small MP4 of the current edit and stores it at a path obtained from the bridge. It
 * shares the snapshot, the sound and the saving steps with the normal export, but fixes quality,
 * speed and frame rate and caps the width. Callers can leave out sounds and make muted clips
 * audible for this render alone. Each failure handled here is thrown as an error.
 */
import { getBridge } from '../../../bridge/page';
import { DEFAULT_EXPORT_CODEC } from '../../export/encode/encoderSupport';
import { explainFailure } from '../../export/explainFailure';
import { computeExportBitrate } from '../../export/exportBitrate';
import { computeQualityDimensions } from '../../export/exportSize';
import type { Size } from '../../export/types';
import { say } from '../../locales/say';
import type { Film } from '../../mediaTiming/film';
import { type ExportSource, readSound, snapshotEdit } from './prepareExport';
import { discardResult, handOverExport, savePendingExport } from './saveExport';

interface AiProxyRenderOptions {
  /** 0 to 100. */
  onProgress?(percent: number): void;
  /** Sounds that aren't the user's own. */
  excludeAudioRegionIds?: readonly string[];
  /** Muted clips that are heard all the same. */
  unmuteClipIds?: readonly string[];
}

export type RenderAiProxy = (options: AiProxyRenderOptions) => Promise<string>;

const FILE_NAME = 'quillary-ai-proxy.mp4';
const LARGEST_WIDTH = 854;
const look = { quality: 'medium', encodingMode: 'fast', frameRate: 24 } as const;

/**
 * Gives even pixel counts and never less than 2: 481 becomes 482, and 0 becomes 2.
 */
const roundToEven = (pixels: number) => Math.max(2, 2 * Math.round(pixels / 2));

function computeProxySize(supported: Size): Size {
  const { width, height } = computeQualityDimensions(
    supported.width,
    supported.height,
    look.quality,
  );
  // Only shrinks, never enlarges. A 1280 by 720 size is scaled by about 0.667 to 854 by 480. The
  // height has no limit of its own, so 720 by 1280 stays as it is.
  const scale = Math.min(1, LARGEST_WIDTH / width);
  return { width: roundToEven(width * scale), height: roundToEven(height * scale) };
}

/**
 * Copies the stretches and clips that it changes, because the film passed in belongs to the edit
 * and must stay muted there.
 */
function unmute(film: Film, clipIds: readonly string[]): Film {
  return {
    ...film,
    stretches: film.stretches.map((stretch) =>
      clipIds.includes(stretch.clip.id)
        ? { ...stretch, clip: { ...stretch.clip, muted: false } }
        : stretch,
    ),
  };
}

/**
 * Renders the edit small, for the online service; answers the path of the file, which is the
 * caller's to delete. It fails with a message for the user.
 */
export async function renderAiProxy(
  source: ExportSource,
  { onProgress, excludeAudioRegionIds = [], unmuteClipIds = [] }: AiProxyRenderOptions,
): Promise<string> {
  const { stores, dimensions, loaders } = source;
  const { videoPath } = stores.project.getState();
  if (!videoPath) throw new Error(say('cloud.proxy.noVideo'));
  stores.parts.videoPlaybackRef.current?.pause();
  const edit = snapshotEdit(source, ({ percentage }) => onProgress?.(percentage));
  // Read before the first await, so that the sound belongs to the same moment as the snapshot
  // above.
  const sound = readSound(source);

  const supported = await dimensions.ensureSupportedMp4SourceDimensions(look.frameRate);
  const size = computeProxySize(supported);
  const createExporter = await loaders.video('modern');
  const result = await createExporter({
    ...edit,
    ...sound,
    ...size,
    film: unmute(edit.film, unmuteClipIds),
    audioRegions: sound.audioRegions.filter(({ id }) => !excludeAudioRegionIds.includes(id)),
    videoUrl: videoPath,
    frameRate: look.frameRate,
    encodingMode: look.encodingMode,
    bitrate: computeExportBitrate({ ...size, ...look }),
    codec: DEFAULT_EXPORT_CODEC,
    preferredEncoderPath: supported.encoderPath,
  }).export();
  // A failed render may still have left a video without sound. Nobody is offered a retry here, so
  // that file is discarded before the error is thrown.
  if (!result.success) {
    discardResult(result);
    throw new Error(explainFailure(result.reason ?? result.error, videoPath));
  }

  const rendered = result.blob
    ? await handOverExport(result.blob, { fileName: FILE_NAME })
    : { fileName: FILE_NAME, tempFilePath: result.tempFilePath };
  // With a path given, the file is saved there without asking the user.
  const path = await getBridge().quillary.createProxyRenderPath();
  const saved = await savePendingExport(rendered, path);
  // An empty message also falls back to the general text.
  if (!saved.success) throw new Error(saved.message || say('cloud.proxy.saveFailed'));
  return path;
}
