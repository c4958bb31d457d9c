/*
 * Collects what an export needs from the editor's stores and builds an exporter that is ready to
 * start but not yet running. The edit is read first, in one go; then the GIF or the video branch
 * loads its exporter and completes the configuration, while the fonts of the annotations are
 * awaited alongside. The caller starts the exporter itself, so it can still drop the run if it was
 * canceled during the preparation. The functions that read the edit and its sound also serve other
 * renders.
 */
import type { CaptionSidecarPayload } from '../../../bridge/records/nativeExport';
import { listEditFiles } from '../../../bridge/records/projectFiles';
import { DEFAULT_EXPORT_CODEC } from '../../export/encode/encoderSupport';
import { computeExportBitrate } from '../../export/exportBitrate';
import { computeQualityDimensions } from '../../export/exportSize';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import type {
  Exporter,
  ExportRenderConfig,
  ExportRequest,
  GifExportConfig,
  GifExportRequest,
  Mp4ExportRequest,
  PipelineModel,
  VideoExportConfig,
} from '../../export/types';
import type { EditorStores } from '../document/editorStores';
import { isCursorShown } from '../document/editorUiStore';
import { getCurrentSourcePath } from '../document/projectSnapshot';
import type { EditingController } from '../editing/editingController';
import { awaitStoredFonts } from '../fonts/customFonts';
import { buildExportRenderConfig } from './buildExportRenderConfig';
import { buildCaptionSidecar } from './captionSidecar';
import type { ExportDimensionsFollower } from './exportDimensions';
import type { SmokeExportConfig } from './smokeExportConfig';
import { chooseVideoOptions, type VideoChoices } from './videoChoices';

/** Loaded when they are first needed. */
export interface ExporterLoaders {
  /**
   * Each loader resolves to a factory. Calling the factory gives an exporter, whose work starts
   * with its export method.
   */
  gif(): Promise<(config: GifExportConfig) => Exporter>;
  video(pipeline: PipelineModel): Promise<(config: VideoExportConfig) => Exporter>;
}

export interface ExportSource {
  stores: EditorStores;
  editing: Pick<EditingController, 'cursor' | 'projection' | 'audio'>;
  dimensions: Pick<ExportDimensionsFollower, 'ensureSupportedMp4SourceDimensions'>;
  smoke: SmokeExportConfig;
  loaders: ExporterLoaders;
  /** The user wants NVIDIA's encoder, and the machine has it. */
  usesNvidiaCuda(): boolean;
}

export interface PreparedExport {
  exporter: Exporter;
  captionSidecar?: CaptionSidecarPayload;
  shadowIntensity: number;
  /** Known of videos. */
  choices?: VideoChoices;
}

/**
 * Reads the stores synchronously, so that all parts of the edit belong to the same moment. An
 * await between these reads would let a change slip in halfway.
 */
export function snapshotEdit(
  { stores, editing, smoke }: Pick<ExportSource, 'stores' | 'editing' | 'smoke'>,
  onProgress?: (progress: ExportProgress) => void,
): ExportRenderConfig {
  const ui = stores.ui.getState();
  const appearance = stores.appearance.getState();
  // Without a mounted preview both sizes are passed on as 0.
  const preview = stores.parts.videoPlaybackRef.current?.containerRef?.current;
  return buildExportRenderConfig({
    appearance,
    timeline: stores.timeline.getState(),
    projection: editing.projection,
    cursorTelemetry: editing.cursor.effectiveCursorTelemetry,
    showCursor: isCursorShown(ui, appearance),
    shadowIntensity: smoke.shadowIntensity ?? appearance.shadowIntensity,
    previewWidth: preview?.clientWidth ?? 0,
    previewHeight: preview?.clientHeight ?? 0,
    onProgress,
  });
}

/** What is heard beside the film, as it is now. */
export function readSound({ stores, editing }: Pick<ExportSource, 'stores' | 'editing'>) {
  const timeline = stores.timeline.getState();
  const { sourceAudioFallbackPaths, sourceAudioFallbackStartDelayMsByPath } = editing.audio;
  return {
    audioRegions: timeline.audioRegions,
    sourceAudioFallbackPaths,
    sourceAudioFallbackStartDelayMsByPath,
    sourceAudioTrackSettingsByClip: timeline.sourceAudioTrackSettingsByClip,
    defaultSourceAudioTrackSettings: timeline.defaultSourceAudioTrackSettings,
  };
}

/** Everything that the edit is made of and that lies in a file of its own. */
export function listEditedFiles({ stores, editing }: Pick<ExportSource, 'stores' | 'editing'>) {
  // Keeps only entries that look like files on disk: "/a.mp4", "C:\a.mp4" and "file:" addresses
  // pass, while empty values, relative paths and "blob:" or "data:" addresses are dropped. A drive
  // is exactly one letter before the colon. Duplicates stay in the list.
  return [
    getCurrentSourcePath(stores),
    ...listEditFiles({ ...stores.appearance.getState(), ...stores.timeline.getState() }),
    ...editing.audio.sourceAudioFallbackPaths,
  ].filter((path) => !!path && /^(\/|[a-z]:|file:)/i.test(path)) as string[];
}

async function prepareGif(
  source: ExportSource,
  videoUrl: string,
  { gifConfig }: GifExportRequest,
  edit: ExportRenderConfig,
): Promise<PreparedExport> {
  const { maxDecodeQueue, maxPendingFrames } = source.smoke;
  const createExporter = await source.loaders.gif();
  // Later entries win over earlier ones of the same name, so the request's GIF settings take
  // precedence over the snapshot.
  const exporter = createExporter({
    ...edit,
    ...gifConfig,
    videoUrl,
    maxDecodeQueue,
    maxPendingFrames,
  });
  return { exporter, shadowIntensity: edit.shadowIntensity };
}

async function prepareVideo(
  source: ExportSource,
  videoUrl: string,
  request: Mp4ExportRequest,
  edit: ExportRenderConfig,
): Promise<PreparedExport> {
  const { stores, smoke, dimensions } = source;
  // The sound and the settings must be read before the first await below. This function then runs
  // up to that point in the same turn as the snapshot, and picture and sound match.
  const sound = readSound(source);
  const choices = chooseVideoOptions(request, stores.exportSettings.getState(), smoke);
  const { quality, encodingMode, frameRate, pipelineModel, usesNativeExport } = choices;

  // Neither needs the other's answer, so both are awaited together. If either fails, the
  // preparation fails and no exporter is created.
  const [supported, createExporter] = await Promise.all([
    dimensions.ensureSupportedMp4SourceDimensions(frameRate),
    source.loaders.video(pipelineModel),
  ]);
  // The output size follows from the dimensions found to be supported for this frame rate, not
  // from the source's own. Captions, bitrate and exporter all use this one size, so they agree.
  const size = computeQualityDimensions(supported.width, supported.height, quality);
  const captionSidecar = request.includeCaptionSidecar
    ? buildCaptionSidecar(edit, size)
    : undefined;
  // The NVIDIA check is asked only when native export is in use. As in the GIF branch, later
  // entries override earlier ones.
  const exporter = createExporter({
    ...edit,
    ...sound,
    ...size,
    videoUrl,
    frameRate,
    bitrate: computeExportBitrate({ ...size, frameRate, quality, encodingMode }),
    codec: DEFAULT_EXPORT_CODEC,
    encodingMode,
    preferredEncoderPath: supported.encoderPath,
    backendPreference: choices.backendPreference,
    experimentalNativeExport: usesNativeExport,
    experimentalNvidiaCudaExport: usesNativeExport && source.usesNvidiaCuda(),
    maxEncodeQueue: smoke.maxEncodeQueue,
    maxDecodeQueue: smoke.maxDecodeQueue,
    maxPendingFrames: smoke.maxPendingFrames,
  });
  return { exporter, captionSidecar, shadowIntensity: edit.shadowIntensity, choices };
}

/** Takes the edit as it is when this is called; what is changed later doesn't reach the export. */
export async function prepareExport(
  source: ExportSource,
  videoUrl: string,
  request: ExportRequest,
  onProgress: (progress: ExportProgress) => void,
): Promise<PreparedExport> {
  const edit = snapshotEdit(source, onProgress);
  // The branch is called at once, before anything is awaited, which is what lets it read its sound
  // and settings together with the snapshot. The exporter is handed out only after the fonts have
  // settled too; their result isn't used.
  const [prepared] = await Promise.all([
    request.format === 'gif'
      ? prepareGif(source, videoUrl, request, edit)
      : prepareVideo(source, videoUrl, request, edit),
    // An unattended export may begin before the fonts have loaded.
    awaitStoredFonts(edit.annotationRegions.flat().map(({ style }) => style.fontFamily)),
  ]);
  return prepared;
}
