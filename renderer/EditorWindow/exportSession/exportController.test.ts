// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Bridge } from '../../../bridge/page';
import type { ExportResult, GifExportConfig, VideoExportConfig } from '../../export/types';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { createEditorStores } from '../document/editorStores';
import { createTimelineProjection } from '../document/timelineProjection';
import type { PreviewControls } from '../document/windowParts';
import { createCursorTelemetryViews } from '../editing/cursorTelemetry';
import { type AudioSidecars, NO_AUDIO_SIDECARS } from '../sound/audioSidecars';
import { createExportController } from './exportController';
import { parseSmokeExportConfig } from './smokeExportConfig';

/**
 * Set by openEditor; the empty function lets the cleanup run even if no editor was opened.
 */
let disconnect = () => {};

beforeEach(() => {
  // Just the timeouts are faked, so a test can pass a limit of 30 seconds at once while promises
  // go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // jsdom has neither video encoders nor workers. This encoder accepts whatever config it is asked
  // about, and the worker does nothing.
  vi.stubGlobal('VideoEncoder', { isConfigSupported: async () => ({ supported: true }) });
  vi.stubGlobal('Worker', class {});
});
afterEach(() => {
  // The controller is disconnected first, while the faked timers, the stubs and the bridge it
  // works with are still in place.
  disconnect();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  globalThis.quillaryBridge = undefined;
});

async function settle(): Promise<void> {
  // Moves the clock by nothing, but runs timers that are already due and lets waiting promise
  // callbacks go on.
  await vi.advanceTimersByTimeAsync(0);
}

/** An answer that the test gives later. */
function createAnswer<Value>() {
  // The Promise constructor runs its callback at once, so give is set before it is returned. Given
  // a rejected promise, it makes the answer reject.
  let give!: (value: Value | Promise<Value>) => void;
  const promise = new Promise<Value>((resolve) => {
    give = resolve;
  });
  return { promise, give };
}

/** An editor with a recording whose exports the test finishes by hand. */
function openEditor({ query = '' } = {}) {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const messages: string[] = [];
  const dismissed: string[] = [];
  const say = (message: string) => messages.push(message);
  // Stands for the temporary files on disk: a finished export adds its path, saving or discarding
  // removes it. What is left in the set at the end of a test is a file that nobody cleaned up.
  const temps = new Set<string>();
  const bridge = {
    finalizeExportedVideo: vi.fn<Bridge['finalizeExportedVideo']>(async ({ tempPath }) => {
      // Belongs to the default answer alone. A test that mocks one answer skips this line, so the
      // file stays, as it does when saving fails.
      temps.delete(tempPath);
      return { success: true, path: '/videos/mine' };
    }),
    discardExportedTemp: async (path) => {
      temps.delete(path);
      return { success: true };
    },
    saveExportedVideo: vi.fn<Bridge['saveExportedVideo']>(async () => ({
      success: true,
      path: '/videos/mine',
    })),
    writeExportedVideoToPath: vi.fn<Bridge['writeExportedVideoToPath']>(async (_, path) => ({
      success: true,
      path,
    })),
    endUnattendedExport: vi.fn(),
  } satisfies Partial<Bridge>;
  globalThis.quillaryBridge = bridge;

  const exporters: {
    config: VideoExportConfig | GifExportConfig;
    cancel: () => void;
    finish(result: ExportResult | Error): Promise<void>;
  }[] = [];
  // Used for GIF and video alike. It follows the loader's two steps: the promise gives a function,
  // and that function makes an exporter for a config. Each exporter is kept in the list, so tests
  // can look at its config and end it.
  const createExporter = async () => (config: VideoExportConfig | GifExportConfig) => {
    const { promise, give } = createAnswer<ExportResult>();
    const exporter = {
      config,
      // Stays pending until finish is called; cancel doesn't settle it, so a test can let a
      // cancelled export still bring a result.
      export: () => promise,
      cancel: vi.fn(),
      finish(result: ExportResult | Error) {
        // An Error makes export() reject, whereas a result with success false is a normal answer.
        // The controller has to cope with both.
        if (result instanceof Error) give(Promise.reject(result));
        else {
          // Failed results add no file here; a test that needs one then adds it to temps itself.
          if (result.success && result.tempFilePath) temps.add(result.tempFilePath);
          give(result);
        }
        // Awaiting finish thus also waits for what the controller does right after the result.
        return settle();
      },
    };
    exporters.push(exporter);
    return exporter;
  };

  // A real store, because an unattended export waits until the sidecars belong to its recording.
  const sidecars = createStore<AudioSidecars>(() => NO_AUDIO_SIDECARS);
  const controller = createExportController({
    stores,
    editing: {
      cursor: createCursorTelemetryViews(stores, createTimelineProjection(stores)),
      projection: createTimelineProjection(stores),
      audio: {
        sourceAudioFallbackPaths: [],
        sourceAudioFallbackStartDelayMsByPath: {},
        sidecars,
      } as never,
    },
    notify: {
      ...{ success: say, error: say, info: say, warning: say },
      // Kept apart from the messages. The four kinds of message share one list, so tests check
      // their text and order but not their kind.
      dismiss: (id) => dismissed.push(id),
    },
    smoke: parseSmokeExportConfig(query),
    loaders: { gif: createExporter, video: createExporter },
  });
  // Stands in for the player with just the fields that are set here; the size of 1920 by 1080 is
  // the one that exports start from.
  const preview = {
    video: { videoWidth: 1920, videoHeight: 1080, currentTime: 3 } as HTMLVideoElement,
    play: vi.fn(async () => {}),
    pause: vi.fn(),
  };
  // Kept out of the opening, so that a test can first set up other state or look at an editor
  // without a recording.
  const showRecording = () => {
    stores.parts.videoPlaybackRef.current = preview as unknown as PreviewControls;
    stores.project.setState({ videoPath: 'media:/a.mp4', loading: false });
    stores.ui.setState({ isPreviewReady: true, duration: 10 });
  };
  disconnect = controller.connect();
  return {
    ...controller.dialogActions,
    renderAiProxy: controller.renderAiProxy,
    stores,
    sidecars,
    bridge,
    temps,
    messages,
    dismissed,
    exporters,
    preview,
    showRecording,
    // A function, because the state has to be read at the time of the check and not when the
    // editor was opened.
    session: () => stores.exportSession.getState(),
    // Returns the newest exporter. If the start was refused, this would be an earlier one or
    // undefined, so call it only when an export can start.
    async start() {
      controller.dialogActions.handleStartExportFromDropdown();
      await settle();
      return exporters.at(-1)!;
    },
  };
}

const video: ExportResult = { success: true, tempFilePath: '/tmp/video' };
/**
 * Carries no phase, which matters for the progress samples in the report of an unattended export.
 */
const HALF_WAY = { currentFrame: 5, totalFrames: 9, percentage: 50, estimatedTimeRemaining: 1 };
/**
 * The bridge's answer when the save dialog is closed without choosing a place.
 */
const DISMISSED = { success: false, canceled: true } as const;

test('an export is saved, and leaves the preview to whoever works with it meanwhile', async () => {
  const editor = openEditor();
  // The video is saved but its caption files aren't, which still counts as a success and adds a
  // second message.
  const saved = { success: true, path: '/videos/mine', lacksCaptions: true } as const;
  editor.bridge.finalizeExportedVideo.mockResolvedValueOnce(saved);
  editor.showRecording();
  editor.stores.ui.setState({ isPlaying: true });
  const exporter = await editor.start();
  expect(exporter.config).toMatchObject({ width: 1920, height: 1080, frameRate: 30 });
  expect(editor.preview.pause).toHaveBeenCalled();
  exporter.config.onProgress!(HALF_WAY);
  // Opening the menu during a run must keep the job and its progress.
  editor.handleOpenExportDropdown();
  expect(editor.session().exportJob).toMatchObject({ progress: HALF_WAY });
  // The user moves the preview from 3 to 7 seconds during the export. Putting the old position
  // back at the end would undo that, and so would starting to play again.
  editor.preview.video.currentTime = 7;
  await exporter.finish(video);
  expect(editor.messages).toEqual([
    'Exported successfully to /videos/mine',
    'The caption files could not be saved beside the video.',
  ]);
  expect(editor.session()).toMatchObject({
    exportJob: { state: 'saved', path: '/videos/mine' },
    showExportDropdown: false,
  });
  expect(editor.preview.play).not.toHaveBeenCalled();
  expect(editor.preview.video.currentTime).toBe(7);
});

test('who works on during an export is told when it is ready, and asked for a name when he wants', async () => {
  const editor = openEditor();
  editor.showRecording();
  const exporter = await editor.start();
  // Closes the menu through the store and not through its handler, so that the export goes on out
  // of sight.
  editor.stores.exportSession.setState({ showExportDropdown: false });
  await exporter.finish(video);
  expect(editor.messages).toEqual(['Export complete']);
  // No save dialog may pop up while the user works on something else; it waits until the menu is
  // opened.
  expect(editor.bridge.finalizeExportedVideo).not.toHaveBeenCalled();
  editor.handleOpenExportDropdown();
  await settle();
  expect(editor.session().exportJob.state).toBe('saved');
  expect(editor.dismissed).toContain('export-ready');

  const second = await editor.start();
  editor.stores.exportSession.setState({ showExportDropdown: false });
  await second.finish(video);
  // This export is rendered but not yet saved, so cancelling has to delete its file.
  editor.handleCancelExport();
  await settle();
  expect(editor.temps.size).toBe(0);
});

test('an export goes on under its own name while another recording is edited', async () => {
  const { stores, bridge, showRecording, start } = openEditor();
  const setHasUnfinishedExport = vi.fn();
  // The controller finds the bridge through the global, so a copy with one more method can take
  // its place before the export starts.
  globalThis.quillaryBridge = { ...bridge, setHasUnfinishedExport };
  showRecording();
  stores.project.setState({ videoSourcePath: '/films/first.mp4' });
  const exporter = await start();
  // Another recording is opened while the first is still being rendered. The name and the source
  // paths must therefore have been taken at the start.
  stores.project.setState({ videoPath: 'media:/b.mp4', videoSourcePath: '/films/second.mp4' });
  await exporter.finish(video);
  const sourcePaths = expect.arrayContaining(['/films/first.mp4']);
  const saved = { fileName: 'first.mp4', sourcePaths };
  expect(bridge.finalizeExportedVideo).toHaveBeenCalledWith(expect.objectContaining(saved));
  // Exactly one call for the start and one for the end; a missing false would leave the window
  // marked as having unfinished work.
  expect(setHasUnfinishedExport.mock.calls).toEqual([[true], [false]]);
  // The result belongs to the first recording, so the menu of the second shows no saved export.
  expect(stores.exportSession.getState().exportJob.state).toBe('idle');
});

test.each(['mp4', 'gif'] as const)(
  'a rendered %s is kept for another try while it is not saved, and no longer',
  async (exportFormat) => {
    const editor = openEditor();
    editor.showRecording();
    editor.stores.exportSettings.setState({ exportFormat });
    // This answer doesn't touch temps, so the rendered file is still there for the next try.
    editor.bridge.finalizeExportedVideo.mockResolvedValueOnce(DISMISSED);
    // The metrics of the render have to survive the failed tries, as the saved job still shows
    // them as its route.
    const route = { encoderName: 'x264' };
    await (await editor.start()).finish({ ...video, metrics: route });
    expect(editor.session()).toMatchObject({
      showExportDropdown: true,
      exportJob: {
        state: 'unsaved',
        error: 'Save dialog canceled. Click Save Again to save without re-rendering.',
      },
    });

    editor.bridge.finalizeExportedVideo.mockResolvedValueOnce({
      success: false,
      message: 'The disk is full',
    });
    await editor.handleRetrySaveExport();
    // Opening the menu again neither clears the error nor throws away the file.
    editor.handleOpenExportDropdown();
    expect(editor.session().exportJob).toMatchObject({ error: 'The disk is full' });
    expect(editor.temps.size).toBe(1);
    // Emptied in place, because the notifier keeps writing to this same array.
    editor.dismissed.length = 0;

    // A double click asks once.
    await Promise.all([editor.handleRetrySaveExport(), editor.handleRetrySaveExport()]);
    const saved = { state: 'saved', path: '/videos/mine', route };
    expect(editor.dismissed).toEqual(['export-failure']);
    expect(editor.session().exportJob).toMatchObject(saved);
    const names = editor.bridge.finalizeExportedVideo.mock.calls.map(([{ fileName }]) => fileName);
    // Three calls: the closed dialog, the full disk, and one for the double click. One distinct
    // name shows that each try offers the same file name.
    expect([names.length, new Set(names).size]).toEqual([3, 1]);

    editor.bridge.finalizeExportedVideo.mockResolvedValueOnce(DISMISSED);
    await (await editor.start()).finish(video);
    expect(editor.temps.size).toBe(1);
    // Closing the menu gives up the unsaved video, so its file goes from 1 to 0.
    editor.handleExportDropdownClose();
    expect(editor.temps.size).toBe(0);
  },
);

test('a place that is chosen after the menu was closed is answered with an error', async () => {
  const editor = openEditor();
  editor.showRecording();
  editor.bridge.finalizeExportedVideo.mockResolvedValueOnce(DISMISSED);
  await (await editor.start()).finish(video);
  // Keeps the save dialog open until the test answers it, so the menu can be closed in between.
  const dialog = createAnswer<{ success: false; message: string }>();
  editor.bridge.finalizeExportedVideo.mockReturnValueOnce(dialog.promise);
  const saving = editor.handleRetrySaveExport();
  editor.handleExportDropdownClose();
  dialog.give({ success: false, message: 'The video is gone' });
  await saving;
  // The menu can no longer show the error, so it comes as a message, and the job stays idle
  // instead of turning into an unsaved one.
  expect(editor.messages.at(-1)).toBe('The video is gone');
  expect(editor.session().exportJob.state).toBe('idle');
});

test('what a cancelled export still brings is deleted, and only the newer one reports', async () => {
  const editor = openEditor();
  editor.showRecording();
  const first = await editor.start();
  editor.handleCancelExport();
  expect(first.cancel).toHaveBeenCalled();
  const second = await editor.start();
  // The cancelled export ends after the second has started. Its file must go, and its result must
  // not end the job that is running now.
  await first.finish(video);
  expect(editor.temps.size).toBe(0);
  expect(editor.session().exportJob.state).toBe('running');

  // Cancelled while the save dialog is open.
  const dialog = createAnswer<typeof DISMISSED>();
  editor.bridge.finalizeExportedVideo.mockReturnValueOnce(dialog.promise);
  await second.finish(video);
  editor.handleCancelExport();
  // The render had already succeeded, so its file exists although nothing was saved; cancelling
  // has to remove it once the dialog is answered.
  dialog.give(DISMISSED);
  await settle();
  expect(editor.temps.size).toBe(0);
  expect(editor.session().exportJob.state).toBe('idle');
  // One message for each cancel; the late result and the closed dialog add none.
  expect(editor.messages).toEqual(['Export canceled', 'Export canceled']);
});

test('an editor that goes away ends its export', async () => {
  const editor = openEditor();
  editor.showRecording();
  const exporter = await editor.start();
  // The browser sends pagehide when a page is left; here it has to cancel the export.
  window.dispatchEvent(new Event('pagehide'));
  expect(exporter.cancel).toHaveBeenCalled();
  // A result that still arrives is cleaned up without a message, as nobody is there to read it.
  await exporter.finish(video);
  expect(editor.temps.size).toBe(0);
  expect(editor.messages).toEqual([]);
});

test('a failure stays in the menu with advice, and the next export can start', async () => {
  const editor = openEditor();
  editor.showRecording();
  const reason = 'The file can’t be opened. It may have been moved or deleted.';
  // The error holds the whole text with the platform, the reason just the sentence that the advice
  // is chosen for. The menu shows the advice as its error and keeps the whole text as details.
  const failure = { success: false, error: `Reason: ${reason}\nPlatform: Linux`, reason } as const;
  await (await editor.start()).finish(failure);
  expect(editor.session()).toMatchObject({
    showExportDropdown: true,
    exportJob: {
      state: 'failed',
      error: expect.stringContaining('If it was moved or renamed, put it back'),
      details: failure.error,
    },
  });
  // Here export() rejects instead of returning a failure, and the message of the Error becomes the
  // details.
  await (await editor.start()).finish(new Error('Lost'));
  expect(editor.session().exportJob).toMatchObject({ details: 'Lost' });
  expect(editor.messages).toEqual(['Export failed', 'Export failed']);
  await (await editor.start()).finish(video);
  expect(editor.session().exportJob.state).toBe('saved');
});

test('when only the sound of an export fails, it can be tried again by itself', async () => {
  const editor = openEditor();
  editor.showRecording();
  // Makes a failed result that still brings the silent video and a way to add the sound. The file
  // is entered by hand, since finish adds files of successful results only.
  const withoutSound = (addSound: () => Promise<ExportResult>): ExportResult => {
    editor.temps.add('/tmp/silent');
    const silent = { tempFilePath: '/tmp/silent', addSound };
    return { success: false, error: 'No sound', withoutSound: silent };
  };
  const addSound = vi.fn<() => Promise<ExportResult>>();
  // The first retry fails in the same way and the second brings the finished video, so the job
  // must offer a retry again after a failed one.
  addSound.mockImplementationOnce(async () => withoutSound(addSound)).mockResolvedValueOnce(video);
  await (await editor.start()).finish(withoutSound(addSound));
  expect(editor.session()).toMatchObject({
    showExportDropdown: true,
    exportJob: { state: 'withoutSound', details: 'No sound' },
  });
  editor.handleRetrySound();
  // Checked without waiting: the job has to change at once, before the sound is ready.
  expect(editor.session().exportJob.state).toBe('running');
  await settle();
  expect(editor.session().exportJob.state).toBe('withoutSound');
  editor.handleRetrySound();
  await settle();
  expect(editor.session().exportJob).toMatchObject({ state: 'saved', path: '/videos/mine' });
  // Still one exporter after two retries, so the picture wasn't rendered again.
  expect(editor.exporters.length).toBe(1);

  // Starts from an empty set, so the last check concerns only the silent video of the next run.
  editor.temps.clear();
  await (await editor.start()).finish(withoutSound(addSound));
  editor.handleExportDropdownClose();
  expect([...editor.temps]).toEqual([]);
});

test('an export that a page has in its memory is saved, too', async () => {
  const editor = openEditor();
  editor.showRecording();
  // Without a temporary path there is nothing to move, so the bytes themselves go through
  // saveExportedVideo.
  await (await editor.start()).finish({ success: true, blob: new Blob(['film']) });
  // Reading the blob may take longer than one settle, so the test waits for the call itself.
  await vi.waitFor(() => expect(editor.bridge.saveExportedVideo).toHaveBeenCalled());
  const [data, name] = editor.bridge.saveExportedVideo.mock.calls[0]!;
  // The name comes from media:/a.mp4, the one path that showRecording sets.
  expect([new TextDecoder().decode(data), name]).toEqual(['film', 'a.mp4']);
});

const SMOKE = 'smokeExport=1&smokeProject=/p.quillary&smokeOutput=/out.mp4';

function readReport({ bridge }: ReturnType<typeof openEditor>) {
  // Reads the first report that was written; its path is the output path with .report.json added.
  const [data, path] = bridge.writeExportedVideoToPath.mock.calls[0]!;
  expect(path).toBe('/out.mp4.report.json');
  return JSON.parse(new TextDecoder().decode(data));
}

test('an unattended export waits for cursor and sound, saves without a question and reports', async () => {
  const editor = openEditor({ query: SMOKE });
  // The cursor data and the sidecars must both name this path before the export may start.
  editor.stores.project.setState({ videoSourcePath: '/a.mp4' });
  editor.showRecording();
  await settle();
  expect(editor.exporters).toEqual([]);
  editor.stores.timeline.setState({ cursorTelemetrySourcePath: '/a.mp4' });
  await settle();
  // The cursor data is there, but the sidecars don't belong to the recording yet, so still nothing
  // starts.
  expect(editor.exporters).toEqual([]);
  editor.sidecars.setState({ sourcePath: '/a.mp4' });
  await settle();
  // Longer than the edit may take to be ready.
  await vi.advanceTimersByTimeAsync(40_000);
  const [exporter] = editor.exporters;
  exporter!.config.onProgress!(HALF_WAY);
  await exporter!.finish({ ...video, metrics: { frameCount: 9 } });
  // With an output path the bridge has a place to save to and needs no dialog.
  expect(editor.bridge.finalizeExportedVideo.mock.calls[0]![0].outputPath).toBe('/out.mp4');
  // The sample was sent without a phase and is reported as extracting.
  expect(readReport(editor)).toMatchObject({
    success: true,
    phase: 'saved',
    pipelineModel: 'modern',
    outputPath: '/videos/mine',
    metrics: { frameCount: 9 },
    progressSamples: [{ phase: 'extracting', currentFrame: 5 }],
  });
  // Called once, with true for success; the failing runs below expect false.
  expect(editor.bridge.endUnattendedExport.mock.calls).toEqual([[true]]);
});

// Three ways to fail, named by the phase in the report: nothing gets ready within 30 seconds, the
// project can't be loaded, or the exporter returns a failure.
test.each([
  ['ready', 'did not become ready', () => vi.advanceTimersByTimeAsync(30_000)],
  [
    'load',
    'No such file',
    ({ stores }: ReturnType<typeof openEditor>) =>
      stores.project.setState({ loading: false, error: 'No such file' }),
  ],
  [
    'export',
    'No luck',
    async (editor: ReturnType<typeof openEditor>) => {
      // No source path is set here, and the export starts without cursor data or sidecars being
      // supplied.
      editor.showRecording();
      await settle();
      await editor.exporters[0]!.finish({ success: false, error: 'No luck' });
    },
  ],
] as const)('an unattended run that fails says so: %s', async (phase, error, fail) => {
  const editor = openEditor({ query: SMOKE });
  await fail(editor);
  await settle();
  expect(readReport(editor)).toMatchObject({ success: false, phase });
  expect(readReport(editor).error).toContain(error);
  expect(editor.bridge.endUnattendedExport.mock.calls).toEqual([[false]]);
});

test('the copy for the online service is small, and has the recorded voice instead of the made one', async () => {
  const editor = openEditor();
  // Asked before a recording is shown: the caller gets a rejection instead of a job in the menu.
  await expect(editor.renderAiProxy({})).rejects.toThrow('No video loaded');
  editor.showRecording();
  const clip = { id: 'clip-1', startMs: 0, endMs: 10_000, sourceStartMs: 0, speed: 1, muted: true };
  // Shared by two regions that differ in their id alone, so the id decides which one is left out.
  const sound = { startMs: 0, endMs: 1, audioPath: '', volume: 1, normalize: false, trackIndex: 0 };
  editor.stores.timeline.setState({
    clipRegions: [clip],
    audioRegions: [
      { ...sound, id: 'music' },
      { ...sound, id: 'voiceover' },
    ],
  });
  const createProxyRenderPath = async () => '/proxies/1.mp4';
  const setIsCopyingEdit = vi.fn();
  const quillary = { createProxyRenderPath } as never;
  globalThis.quillaryBridge = { ...editor.bridge, setIsCopyingEdit, quillary };
  const percents: number[] = [];
  // Not awaited yet: it ends only after the exporter has been finished below.
  const rendering = editor.renderAiProxy({
    onProgress: (percent) => percents.push(percent),
    excludeAudioRegionIds: ['voiceover'],
    unmuteClipIds: ['clip-1'],
  });
  await settle();
  const exporter = editor.exporters.at(-1)!;
  exporter.config.onProgress!(HALF_WAY);
  // At a height of 480 the 1920 by 1080 picture would be 853.33 wide; the copy gets 854, an even
  // number. The music stays, the voiceover is left out, and the clip that is muted in the timeline
  // is heard in the copy.
  expect(exporter.config).toMatchObject({
    width: 854,
    height: 480,
    frameRate: 24,
    audioRegions: [{ id: 'music' }],
    film: { stretches: [{ clip: { muted: false } }] },
  });
  expect(setIsCopyingEdit).toHaveBeenLastCalledWith(true);
  await exporter.finish(video);
  expect([await rendering, percents]).toEqual(['/proxies/1.mp4', [50]]);
  // Set for the time of the copy and taken back at its end, once each.
  expect(setIsCopyingEdit.mock.calls).toEqual([[true], [false]]);
  expect(editor.bridge.finalizeExportedVideo).toHaveBeenCalledWith(
    expect.objectContaining({ tempPath: '/tmp/video', outputPath: '/proxies/1.mp4' }),
  );
  // The copy is made on behalf of a caller, who gets the path and the progress, so the user sees
  // no export messages.
  expect(editor.messages).toEqual([]);
});
