/*
 * Draws edits in the browser in the ways the app does: in the live preview, as single exported
 * frames, as a stream of raw frames and as a GIF. The preview and the exports get their settings
 * from readEdit, so differences between their pictures come from the drawing. drawFilm is the
 * shared path for single frames and streams: it decodes, composes and hands over one frame at a
 * time, and its callback decides whether to go on. GIFs go through GifExporter instead, with Disk
 * taking the place of the file bridge where a file is wanted.
 */
import { createRef } from 'react';
import { createRoot } from 'react-dom/client';
import type { CursorTelemetrySample } from '../../bridge/records/recording';
import type { PreviewControls } from '../../renderer/EditorWindow/document/windowParts';
import { PreviewPlayer } from '../../renderer/EditorWindow/preview/PreviewPlayer';
import { GifExporter } from '../../renderer/export/gif/GifExporter';
import { CpuExportRenderer } from '../../renderer/export/picture/CpuExportRenderer';
import { toFrameTimes } from '../../renderer/export/picture/frameContent';
import { ModernExportRenderer } from '../../renderer/export/picture/ModernExportRenderer';
import type { ExportProgress } from '../../renderer/export/progress/ExportProgress';
import type {
  ExportRendererConfig,
  GifExportConfig,
  RenderBackend,
} from '../../renderer/export/types';
import { I18nProvider } from '../../renderer/locales/i18n';
import { deriveFilm, fitFilm, mapRegionsToFilm } from '../../renderer/mediaTiming/film';
import { resolveMediaDurationSeconds } from '../../renderer/mediaTiming/mediaTime';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import { listFilmCaptions } from '../../renderer/scene/captions/filmCaptions';
import { bytesToBase64 } from '../../renderer/scene/media/bytesToBase64';
import { StreamingDecoder } from '../../renderer/scene/media/StreamingDecoder';
import '../../renderer/styles.css';
import '../../renderer/EditorWindow/fonts/textFonts.css';
import { keepFrameLedger } from './frameLedger';

export interface DrawnEdit {
  source: string;
  /**
   * Null stands for an edit without a webcam.
   */
  webcam: string | null;
  /** As a project file has it. */
  edit: Record<string, unknown>;
  cursorTelemetry?: CursorTelemetrySample[];
}

const ledger = keepFrameLedger();
/**
 * Filled when openPreview has drawn the player; seekPreview relies on it and fails if called
 * earlier.
 */
const player = createRef<PreviewControls>();
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** An edit whose clips lie where they were recorded. */
function readEdit(edit: unknown) {
  const state = normalizeEditorState(edit);
  // An empty edit has no cuts, clips or speeds. The regions still go through the mapping, because
  // the drawing code expects them in film time.
  const film = deriveFilm({});
  return {
    ...state,
    film,
    zoomRegions: mapRegionsToFilm(state.zoomRegions, film),
    annotationRegions: mapRegionsToFilm(state.annotationRegions, film),
    autoCaptions: listFilmCaptions(state.autoCaptions, film),
  };
}

/** Fills the page with the preview. */
export async function openPreview({ source, webcam, edit, cursorTelemetry = [] }: DrawnEdit) {
  // The player's autoCaptions property gets the normalized captions, not those that readEdit has
  // listed for the film.
  const state = readEdit(edit);
  // Resolves when the player first reports that it is ready. Later reports change nothing, as a
  // promise settles once.
  await new Promise<void>((resolve) => {
    createRoot(document.getElementById('root')!).render(
      <I18nProvider>
        <div style={{ position: 'fixed', inset: 0 }}>
          <PreviewPlayer
            ref={player}
            look={state}
            videoPath={source}
            webcamVideoPath={webcam}
            aspectRatio="16:9"
            exportSettings={state}
            volume={0}
            film={state.film}
            zoomRegions={state.zoomRegions}
            annotationRegions={state.annotationRegions}
            autoCaptions={normalizeEditorState(edit).autoCaptions}
            autoCaptionSettings={state.autoCaptionSettings}
            cursorTelemetry={cursorTelemetry}
            showCursor
            selectedZoomId={null}
            selectedAnnotationId={null}
            getStartTime={() => 0}
            onDurationChange={() => {}}
            onPreviewReadyChange={(isReady) => isReady && resolve()}
            onTimeUpdate={() => {}}
            onPlayStateChange={() => {}}
            onError={console.error}
            onBreak={() => {}}
            onUnplayable={console.error}
            onWarning={console.warn}
            onSelectZoom={() => {}}
            onZoomFocusChange={() => {}}
            onSelectAnnotation={() => {}}
            onEditAnnotation={() => {}}
            onAnnotationPositionChange={() => {}}
            onAnnotationSizeChange={() => {}}
          />
        </div>
      </I18nProvider>,
    );
  });
  // A fixed wait, which gives the picture time to settle before a screenshot is taken.
  await pause(1000);
}

export async function seekPreview(seconds: number): Promise<void> {
  // Setting the time starts a seek and returns at once, so the wait below has to cover the seek
  // and the drawing.
  player.current!.video!.currentTime = seconds;
  await pause(1000);
}

export interface DrawnFrames {
  width: number;
  height: number;
  /** Of the output. */
  frameRate: number;
  /** Which frames are wanted; those before them are drawn too. */
  frames: number[];
  compositor: 'cpu' | 'modern';
  preferredRenderBackend?: RenderBackend;
  hasOpenShutter?: boolean;
}

/** Browsers draw the blue of such frames too pale. */
async function readVideoColors(frame: VideoFrame): Promise<ImageData> {
  // Expects I420: one full plane of brightness, then blue and red differences at half the width
  // and height.
  const { codedWidth: width, codedHeight: height } = frame;
  const data = new Uint8Array(frame.allocationSize());
  const [y, u, v] = await frame.copyTo(data);
  const picture = new ImageData(width, height);
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      // With size 2, four neighbouring pixels share a value: row 3, column 5 reads row 1, column 2
      // of the plane.
      const readPlane = (plane: PlaneLayout, size: 1 | 2) =>
        data[plane.offset + Math.floor(row / size) * plane.stride + Math.floor(column / size)]!;
      // Video levels 16 to 235 are stretched to 0 to 255: 235 gives 1.1644 * 219, about 255. Sums
      // outside that range are clamped by ImageData when they are stored.
      const light = 1.1644 * (readPlane(y!, 1) - 16);
      const [blue, red] = [readPlane(u!, 2) - 128, readPlane(v!, 2) - 128];
      picture.data.set(
        [light + 1.7927 * red, light - 0.2132 * blue - 0.5329 * red, light + 2.1124 * blue, 255],
        4 * (row * width + column),
      );
    }
  }
  return picture;
}

async function toDataUrl(frame: VideoFrame): Promise<string> {
  const canvas = document.createElement('canvas');
  canvas.width = frame.codedWidth;
  canvas.height = frame.codedHeight;
  const context = canvas.getContext('2d')!;
  // Other formats are left to the browser's own conversion.
  if (frame.format === 'I420') context.putImageData(await readVideoColors(frame), 0, 0);
  else context.drawImage(frame, 0, 0);
  return canvas.toDataURL('image/png');
}

type Picture = Pick<DrawnFrames, 'compositor' | 'preferredRenderBackend' | 'hasOpenShutter'> &
  Pick<ExportRendererConfig, 'width' | 'height'>;

/** Draws an edit as exports do, until the film or the wish for more ends. */
async function drawFilm(
  { source, webcam, edit, cursorTelemetry = [] }: DrawnEdit,
  frameRate: number,
  { compositor: kind, hasOpenShutter = false, ...options }: Picture,
  onFrame: (drawn: VideoFrame, index: number) => Promise<'more' | 'enough'>,
): Promise<void> {
  // The size of the video is part of the configuration below, so the metadata is loaded before a
  // compositor is made.
  const decoder = new StreamingDecoder();
  const metadata = await decoder.loadMetadata(source);
  const { width: videoWidth, height: videoHeight } = metadata;
  const look = readEdit(edit);
  // The later entries win: the wanted output size and backend replace whatever the edit says under
  // the same names.
  const config: ExportRendererConfig = {
    ...look,
    ...options,
    videoWidth,
    videoHeight,
    cursorTelemetry,
    showShadow: true,
    webcamUrl: webcam,
    previewWidth: 1920,
    previewHeight: 1080,
  };
  // Both classes are driven through the same calls, so the rest of the function need not know
  // which one it has.
  const Compositor = kind === 'cpu' ? CpuExportRenderer : ModernExportRenderer;
  const compositor = new Compositor(config);
  try {
    await compositor.initialize();
    const fitted = fitFilm(look.film, 1000 * resolveMediaDurationSeconds(metadata));
    // The decoder's callback draws the picture, takes the result and waits for onFrame before it
    // returns.
    await decoder.decodeAll(fitted, frameRate, async (picture, frame) => {
      if (hasOpenShutter) await compositor.renderTemporalMotionBlurFrame(picture, frame);
      else await compositor.renderFrame(picture, frame);
      // The frame taken here belongs to this function, which closes it below. onFrame has to be
      // finished with its pixels by the time its promise resolves.
      const drawn = compositor.takeFrame(toFrameTimes(frame));
      const wish = await onFrame(drawn, frame.index);
      drawn.close();
      // After this the decoding ends early but without a failure, so the caller sees a normal
      // return.
      if (wish === 'enough') decoder.cancel();
    });
  } finally {
    compositor.destroy();
    decoder.destroy();
  }
}

/** The frames as an export writes them, as PNG data URLs. */
export async function drawFrames(
  edit: DrawnEdit,
  { frames, frameRate, ...options }: DrawnFrames,
): Promise<string[]> {
  const pictures: string[] = [];
  await drawFilm(edit, frameRate, options, async (drawn, index) => {
    // The results follow the film, not the order of the wanted numbers: [25, 7] gives frame 7
    // first. A number past the end of the film is left out, so the list can be shorter than the
    // request.
    if (frames.includes(index)) pictures.push(await toDataUrl(drawn));
    // For 7, 25 and 39, drawing stops once frame 39 is done.
    return index < Math.max(...frames) ? 'more' : 'enough';
  });
  return pictures;
}

/** Sends every frame of a film to a server, uncompressed as an encoder gets it. */
export async function sendFilm(
  edit: DrawnEdit,
  options: Pick<DrawnFrames, 'width' | 'height' | 'frameRate'>,
  url: string,
): Promise<void> {
  const { frameRate, ...size } = options;
  await drawFilm(edit, frameRate, { ...size, compositor: 'modern' }, async (drawn) => {
    // The bytes are sent without a header, so the receiver has to know their layout in advance.
    // Another format would be misread there without notice.
    if (drawn.format !== 'I420') throw new Error(`Frames are drawn as ${drawn.format}`);
    const pixels = new Uint8Array(drawn.allocationSize());
    await drawn.copyTo(pixels);
    // Waiting for the answer keeps the frames in order, with one request on its way at a time. At
    // 640x360 a body has 345,600 bytes, 1.5 per pixel.
    const { ok } = await fetch(url, { method: 'POST', body: new Blob([pixels]) });
    if (!ok) throw new Error('A frame was not taken');
    return 'more';
  });
}

export interface ExportedGif {
  /** The file in base64, or why there is none. */
  file?: string;
  /**
   * Set when the export did not succeed; file is missing then.
   */
  error?: string;
  reports: ExportProgress[];
}

/** Stands in for the main process: keeps what exports write, until the disk is full. */
class Disk {
  /**
   * Finished files, in the order in which they were closed. Streams still being written are in the
   * map below, as lists of chunks.
   */
  readonly files: Blob[] = [];
  private readonly open = new Map<string, Uint8Array<ArrayBuffer>[]>();

  /**
   * The room is counted in bytes. Creating a disk installs it as the page's global bridge, and
   * exportGif removes it again after the export.
   */
  constructor(private room: number) {
    globalThis.quillaryBridge = {
      openExportStream: async () => {
        // There is one fixed id, so a second stream opened meanwhile would replace the first.
        this.open.set('gif', []);
        return { success: true, streamId: 'gif', tempPath: '/exports/0' };
      },
      writeExportStreamChunk: async (id, position, data) => {
        const parts = this.open.get(id)!;
        // A chunk has to start where the last one ended: after chunks of 100 and 50 bytes, at 150.
        // This is checked before the pause, so a writer that does not wait for the previous answer
        // is refused.
        const isNext = position === parts.reduce((length, part) => length + part.length, 0);
        // The room shrinks even if the chunk is then refused. Filling it exactly to 0 still
        // succeeds.
        this.room -= data.length;
        // A slow one, so that finished frames have to wait.
        await pause(5);
        if (!isNext || this.room < 0) return { success: false, error: 'ENOSPC' };
        // A copy, so the stored bytes stay as they are if the writer uses its buffer again.
        parts.push(data.slice());
        return { success: true };
      },
      closeExportStream: async (id, { abort = false } = {}) => {
        const parts = this.open.get(id)!;
        // The stream counts as closed in both cases, finished or aborted; an abort just drops its
        // chunks.
        this.open.delete(id);
        if (abort) return { success: true, tempPath: null, bytesWritten: 0 };
        const file = new Blob(parts);
        // push returns the new length, so the first file is at index 0 and gets the path
        // /exports/0.
        const tempPath = `/exports/${this.files.push(file) - 1}`;
        return { success: true, tempPath, bytesWritten: file.size };
      },
    };
  }

  /**
   * True once every opened stream has been closed or aborted.
   */
  get isTidy(): boolean {
    return this.open.size === 0;
  }
}

/** With `diskBytes` it is written into a file, else it stays in the page. */
export async function exportGif(
  { source, webcam, edit, cursorTelemetry = [] }: DrawnEdit,
  options: Pick<GifExportConfig, 'width' | 'height' | 'frameRate' | 'loop'>,
  { isCancelled = false, diskBytes = 0 } = {},
): Promise<ExportedGif> {
  // Without a disk no bridge is installed, and the finished GIF is expected in result.blob.
  const disk = diskBytes > 0 ? new Disk(diskBytes) : null;
  const reports: ExportProgress[] = [];
  const exporter = new GifExporter({
    ...readEdit(edit),
    ...options,
    videoUrl: source,
    webcamUrl: webcam,
    cursorTelemetry,
    showShadow: true,
    previewWidth: 1920,
    previewHeight: 1080,
    onProgress(progress) {
      reports.push(progress);
      // The cancel comes with the first report, from inside the running export, and is repeated if
      // more reports follow.
      if (isCancelled) exporter.cancel();
    },
  });
  const result = await exporter.export();
  // The bridge is global, so it would otherwise still be there for the next export in this page,
  // even one without a disk.
  delete globalThis.quillaryBridge;
  // Checked before the result, so a failed or cancelled export must close its stream too. Without
  // a disk the comparison is false and nothing is thrown.
  if (disk?.isTidy === false) throw new Error('An export has left a file open');
  if (!result.success) return { error: result.error, reports };
  const file = result.blob ?? disk!.files[0]!;
  return { file: bytesToBase64(new Uint8Array(await file.arrayBuffer())), reports };
}

/**
 * Copies the two counts into a plain object, which can be passed out of the page.
 */
export function readLedger() {
  return { open: ledger.open, closedTwice: ledger.closedTwice };
}
