/*
 * Runs the real video exporter in a browser page, against a main process that keeps its files in
 * memory. Both exported functions install that main process first, then build an exporter, wait
 * for its end and return the result with the files that are left. One swaps in an encoder that can
 * break and a compositor that merely copies the recording, so a cancel or a failure can be set off
 * at a chosen moment. The other keeps the real renderer and the browser's encoder.
 */
import type { AudioMuxOptions } from '../../bridge/records/nativeExport';
import { DEFAULT_EXPORT_CODEC } from '../../renderer/export/encode/encoderSupport';
import type { FrameTimes } from '../../renderer/export/picture/frameContent';
import { ModernExportRenderer } from '../../renderer/export/picture/ModernExportRenderer';
import type { ExportProgress } from '../../renderer/export/progress/ExportProgress';
import type {
  ExportRendererConfig,
  VideoExportConfig,
  VideoFrameCompositor,
} from '../../renderer/export/types';
import { ModernVideoExporter } from '../../renderer/export/video/ModernVideoExporter';
import { deriveFilm, mapRegionsToFilm } from '../../renderer/mediaTiming/film';
import { normalizeEditorState } from '../../renderer/project/normalizeEditorState';
import { listFilmCaptions } from '../../renderer/scene/captions/filmCaptions';

/** When the user cancels, or something breaks. */
type Moment = 'at the start' | 'while its file is opened' | 'while drawing' | 'at the end';

export interface ExportCase {
  videoUrl: string;
  config?: Partial<VideoExportConfig>;
  /** A session of the main process needs a hardware encoder; here a software one plays it. */
  hasHardwareEncoder?: boolean;
  cancels?: Moment;
  /**
   * Counts the calls of encode from 1, for each encoder by itself.
   */
  encoderFailsAt?: number;
  /** The first time. */
  soundFails?: boolean;
}

/** An edit as it looks in the program, drawn by one thread or by several. */
export interface DrawnVideo {
  videoUrl: string;
  webcamUrl: string | null;
  /** As a project file has it. */
  edit: Record<string, unknown>;
  laneCount: number;
  isCancelled?: boolean;
  /**
   * Spread last, over an output of 320 by 180 at 30 frames per second, so an entry here wins. An
   * onProgress of its own would leave the list of finished frames empty and isCancelled without
   * effect.
   */
  config: Partial<VideoExportConfig> & Pick<ExportRendererConfig, 'preferredRenderBackend'>;
}

/** Keeps the files of an export in memory and writes down what it is asked for. */
class FakeMainProcess {
  /**
   * The key is the temporary path, which also serves as the stream's id. Whatever is still in here
   * after an export is what it would have left on the disk.
   */
  readonly files = new Map<string, Uint8Array<ArrayBuffer>>();
  /**
   * A refused session and a sound that fails or is cancelled are not entered.
   */
  readonly calls: string[] = [];
  readonly h264: Uint8Array[] = [];
  muxOptions: AudioMuxOptions | undefined;

  constructor(
    private readonly onOpening: () => void,
    private readonly onFinishing: () => void,
    private soundFails = false,
  ) {}

  install(): void {
    globalThis.quillaryBridge = {
      openExportStream: async ({ extension } = {}) => {
        // Reported before the wait, so a cancel arrives while the file doesn't exist yet. The
        // exporter then gets the path of a file it no longer wants and has to remove it.
        this.onOpening();
        await new Promise((resolve) => setTimeout(resolve, 10));
        const tempPath = `/tmp/${this.files.size}.${extension}`;
        this.files.set(tempPath, new Uint8Array());
        return { success: true, streamId: tempPath, tempPath };
      },
      writeExportStreamChunk: async (path, position, data) => {
        const before = this.files.get(path)!;
        // A chunk may also land inside what is already there. With 100 bytes stored, 20 at
        // position 90 make 110, while 8 at position 4 leave the length at 100.
        const after = new Uint8Array(Math.max(before.length, position + data.length));
        after.set(before);
        after.set(data, position);
        this.files.set(path, after);
        return { success: true };
      },
      closeExportStream: async (path, { abort = false } = {}) => {
        if (abort) this.files.delete(path);
        return {
          success: true,
          tempPath: abort ? null : path,
          bytesWritten: this.files.get(path)?.length ?? 0,
        };
      },
      muxExportedVideoAudioFromPath: async (path, options) => {
        this.muxOptions = options;
        this.onFinishing();
        if (this.soundFails) {
          // Cleared at once, so a second request succeeds; the video itself stays where it is for
          // that.
          this.soundFails = false;
          return { success: false, error: 'No sound' };
        }
        // As FFmpeg does, it ends when its video is discarded.
        await new Promise((resolve) => setTimeout(resolve, 10));
        if (!this.files.has(path)) return { success: false, error: 'Export cancelled' };
        this.calls.push('sound');
        // /tmp/0.mp4 becomes /tmp/0-final.mp4. A path without .mp4 would keep its name, and the
        // delete below would then take the result away.
        const tempPath = path.replace('.mp4', '-final.mp4');
        this.files.set(tempPath, this.files.get(path)!);
        this.files.delete(path);
        return { success: true, tempPath, metrics: {} };
      },
      discardExportedTemp: async (path) => {
        this.files.delete(path);
        return { success: true };
      },
      nativeVideoExportStart: async ({ inputMode }) => {
        if (inputMode === 'stored-frames') return { success: false, error: 'There is no x264' };
        this.calls.push('start');
        return { success: true, sessionId: 'session', encoderName: 'copy' };
      },
      nativeVideoExportWriteFrames: async (_, frames) => {
        this.h264.push(...frames);
        return { success: true };
      },
      nativeVideoExportFinish: async () => {
        this.calls.push('finish');
        // A session comes through here before its sound is made, so a cancel at the end falls on
        // this call first.
        this.onFinishing();
        const size = this.h264.reduce((sum, { length }) => sum + length, 0);
        // The frames are strung together with nothing in between: lengths of 5, 3 and 4 give 12
        // bytes, starting at 0, 5 and 8. The result is a bare H.264 stream in spite of its file
        // name.
        const data = new Uint8Array(size);
        let position = 0;
        for (const frame of this.h264) {
          data.set(frame, position);
          position += frame.length;
        }
        this.files.set('/tmp/session.mp4', data);
        return { success: true, tempPath: '/tmp/session.mp4', encoderName: 'copy', metrics: {} };
      },
      nativeVideoExportCancel: async () => {
        // Only noted. A file that the finish has already made stays until it is discarded.
        this.calls.push('cancel');
        return { success: true };
      },
    };
  }
}

/** Shows the recording as it is. */
class PlainCompositor implements VideoFrameCompositor {
  painted = 0;
  private readonly canvas: OffscreenCanvas;

  constructor(
    size: { width: number; height: number },
    private readonly onPainted: (count: number) => void,
  ) {
    this.canvas = new OffscreenCanvas(size.width, size.height);
  }

  async initialize() {}
  getRendererBackend = () => 'webgl' as const;
  /**
   * Must follow the end of renderFrame, since it takes what the canvas shows at that moment. The
   * times are those asked for, not those of the recorded frame.
   */
  takeFrame = (times: FrameTimes) => new VideoFrame(this.canvas, { ...times, alpha: 'discard' });
  destroy() {}

  async renderFrame(frame: VideoFrame) {
    const context = this.canvas.getContext('2d', { willReadFrequently: true })!;
    context.drawImage(frame, 0, 0, this.canvas.width, this.canvas.height);
    this.painted++;
    this.onPainted(this.painted);
  }
}

function createEncoderClass({ hasHardwareEncoder, encoderFailsAt }: ExportCase) {
  return class extends VideoEncoder {
    private readonly init: VideoEncoderInit;
    private count = 0;

    constructor(init: VideoEncoderInit) {
      super(init);
      // The base class doesn't give its callbacks back, and encode needs the one for errors.
      this.init = init;
    }

    static override isConfigSupported(config: VideoEncoderConfig) {
      // With the flag set, a question about hardware H.264 is answered for the software encoder
      // instead. The call names the browser's own class, not this one, and so doesn't come back
      // here.
      const isHardware = config.hardwareAcceleration === 'prefer-hardware' && config.avc;
      return VideoEncoder.isConfigSupported(
        isHardware && hasHardwareEncoder
          ? { ...config, hardwareAcceleration: 'prefer-software' }
          : config,
      );
    }

    override configure(config: VideoEncoderConfig) {
      super.configure({ ...config, hardwareAcceleration: 'prefer-software' });
    }

    override encode(frame: VideoFrame, options?: VideoEncoderEncodeOptions) {
      super.encode(frame, options);
      this.count++;
      // The frame has already gone to the real encoder, which stays open; the failure is only
      // reported. The equality makes it happen once.
      if (this.count === encoderFailsAt) this.init.error(new DOMException('The encoder broke'));
    }
  };
}

export async function exportVideo(given: ExportCase) {
  const cancel = (moment: Moment) => {
    // The exporter is made further down, so no moment may come before its constructor has
    // returned.
    if (given.cancels === moment) exporter.cancel();
  };
  const main = new FakeMainProcess(
    () => cancel('while its file is opened'),
    () => cancel('at the end'),
    given.soundFails,
  );
  main.install();
  const progress: ExportProgress[] = [];
  const compositors: PlainCompositor[] = [];
  const config: Partial<VideoExportConfig> = {
    videoUrl: given.videoUrl,
    film: deriveFilm({}),
    width: 160,
    height: 90,
    frameRate: 30,
    bitrate: 2_000_000,
    onProgress: (report) => progress.push(report),
    ...given.config,
  };
  const exporter = new ModernVideoExporter(
    // What is missing is the look, which the compositor here has no use for.
    config as VideoExportConfig,
    {
      Encoder: createEncoderClass(given),
      platform: 'linux',
      createCompositor(config) {
        cancel('at the start');
        const compositor = new PlainCompositor(config, (count) => {
          if (count === 20) cancel('while drawing');
        });
        compositors.push(compositor);
        return compositor;
      },
    },
  );
  const first = await exporter.export();
  const silent = first.success ? undefined : first.withoutSound;
  // Listed before the second try, which gives the file another name.
  const silentFiles = [...main.files.keys()];
  const result = silent ? await silent.addSound() : first;
  // What an export gives up is deleted without waiting for it.
  await new Promise((resolve) => setTimeout(resolve, 50));
  const path = result.success ? result.tempFilePath : undefined;
  return {
    error: result.success ? null : result.error,
    metrics: result.metrics,
    video: path === undefined ? null : main.files.get(path),
    files: [...main.files.keys()],
    ...(silent && { silent: { error: !first.success && first.error, files: silentFiles } }),
    calls: main.calls,
    muxOptions: main.muxOptions,
    progress,
    painted: compositors.reduce((sum, { painted }) => sum + painted, 0),
  };
}

export async function exportEdit({
  videoUrl,
  webcamUrl,
  edit,
  laneCount,
  isCancelled,
  config,
}: DrawnVideo) {
  const main = new FakeMainProcess(
    () => {},
    () => {},
  );
  main.install();
  const state = normalizeEditorState(edit);
  // Has to come first: zooms, annotations and captions are moved to the film's time with its help.
  const film = deriveFilm(state);
  // Frame numbers in the order they were reported, which shows whether several threads deliver in
  // turn.
  const finished: number[] = [];
  const exporter = new ModernVideoExporter(
    {
      ...state,
      film,
      zoomRegions: mapRegionsToFilm(state.zoomRegions, film),
      annotationRegions: mapRegionsToFilm(state.annotationRegions, film),
      autoCaptions: listFilmCaptions(state.autoCaptions, film),
      ...{ videoUrl, webcamUrl, showShadow: true, previewWidth: 1920, previewHeight: 1080 },
      ...{
        width: 320,
        height: 180,
        frameRate: 30,
        bitrate: 20_000_000,
        codec: DEFAULT_EXPORT_CODEC,
      },
      cursorTelemetry: Array.from({ length: 100 }, (_, index) => ({
        timeMs: 60 * index,
        cx: 0.5 + 0.3 * Math.sin(index / 9),
        cy: 0.5 + 0.3 * Math.cos(index / 7),
      })),
      onProgress({ currentFrame }) {
        finished.push(currentFrame);
        if (isCancelled) exporter.cancel();
      },
      ...config,
    } as VideoExportConfig,
    {
      ...{ Encoder: VideoEncoder, platform: 'linux', laneCount },
      createCompositor: (look) => new ModernExportRenderer(look),
    },
  );
  const result = await exporter.export();
  // What an export gives up is deleted without waiting for it.
  await new Promise((resolve) => setTimeout(resolve, 50));
  return {
    error: result.success ? null : result.error,
    video: result.success ? main.files.get(result.tempFilePath!) : undefined,
    files: [...main.files.keys()],
    metrics: result.metrics,
    finished,
  };
}
