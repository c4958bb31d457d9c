// @vitest-environment jsdom
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { DEFAULT_CROP_REGION } from '../../project/frameDefaults';
import { createTestDocument } from '../document/testing';
import type { PreviewControls } from '../document/windowParts';
import { createEditingController } from './editingController';

/**
 * Holds the stops of the document a test has open. open() fills it and afterEach empties it, so
 * the followers of one test don't go on into the next.
 */
let disconnect: (() => void)[] = [];

// Waiting periods pass only when a test advances the clock, which lets it check the state at 499
// ms and again at 500 ms.
beforeEach(() => {
  vi.useFakeTimers();
});

// The stops run first, while the fake clock is still in place, so timers they clear are looked up
// in the clock that made them.
afterEach(() => {
  for (const stop of disconnect) stop();
  disconnect = [];
  vi.useRealTimers();
  globalThis.quillaryBridge = undefined;
});

/**
 * Advancing by nothing still runs timers that are already due and lets waiting promises go on,
 * without using up any of a measured delay.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

interface Opened {
  /**
   * Contents of a saved project. Without it, open() starts from a recording session that has no
   * project yet.
   */
  editor?: object;
  durationSeconds?: number;
  videoSize?: [width: number, height: number];
  /**
   * Called again for each request, so a test can change what the recording's telemetry is while
   * the document is open.
   */
  telemetry?: () => CursorTelemetrySample[];
  isFresh?: boolean;
}

/**
 * Opens a document the way the window does: both controllers follow the stores first, then the
 * startup document is loaded, and only then does the preview report its length. Clips depend on
 * that length, so they exist only after the last step. With the defaults that gives one clip from
 * 0 to 10,500 ms.
 */
async function open({
  editor,
  durationSeconds = 10.5,
  videoSize = [1920, 1080],
  telemetry = () => [],
}: Opened = {}) {
  const { main, stores, controller, toasts } = createTestDocument();
  const getCursorTelemetry = vi.fn(async () => ({ success: true, samples: telemetry() }));
  // Has to be set before anything connects, since telemetry is asked for through the global bridge
  // as soon as a source is open.
  globalThis.quillaryBridge = { ...main.bridge, getCursorTelemetry };
  const editing = createEditingController({
    stores,
    projectController: controller,
    notify: {
      // All four kinds of message end up in one list, so tests tell them apart by their text and
      // their order.
      success: (text) => toasts.push(text),
      error: (text) => toasts.push(text),
      info: (text) => toasts.push(text),
      warning: (text) => toasts.push(text),
    },
  });
  // Both connect before the document is opened, so they also see the changes that opening makes.
  disconnect = [controller.connect(), editing.connect()];
  if (editor) {
    main.addProject('/p/a.quillary', '/v/a.mp4', editor);
    main.current.project = '/p/a.quillary';
  } else {
    main.current.session = { videoPath: '/v/a.mp4' };
  }
  await controller.openStartupDocument({ smoke: { enabled: false }, dev: {} });
  // A plain object with just the fields used here. Its currentTime changes only through seek
  // below, so a test can read from it where a command went.
  const video = {
    paused: true,
    ended: false,
    currentTime: 0,
    videoWidth: videoSize[0],
    videoHeight: videoSize[1],
  };
  const preview: PreviewControls = {
    video: video as HTMLVideoElement,
    // Takes milliseconds of the recording, while the video counts in seconds: 5180 becomes 5.18.
    seek({ sourceMs }) {
      video.currentTime = sourceMs / 1000;
    },
    play: vi.fn(async () => {
      video.paused = false;
    }),
    pause: vi.fn(() => {
      video.paused = true;
    }),
    cancelCaptionEdit: vi.fn(),
    refreshFrame: async () => {},
  };
  const { ui, timeline, parts } = stores;
  // The preview is put in place before it is said to be ready, so whoever reacts to isPreviewReady
  // already finds it.
  parts.videoPlaybackRef.current = preview;
  ui.setState({ appPlatform: 'linux', isPreviewReady: true, duration: durationSeconds });
  await settle();
  return {
    stores,
    editing,
    controller,
    video,
    preview,
    toasts,
    getCursorTelemetry,
    // Reads the store at each call, so one function serves before and after an edit.
    clipSpans: () =>
      timeline.getState().clipRegions.map(({ id, startMs, endMs }) => [id, startMs, endMs]),
  };
}

describe('the clips of a source', () => {
  // The player may correct its length after the first report. Until an edit, the single clip
  // follows it from 10,500 to 10,540 without an undo step.
  test('start as one over its length, which grows until it is edited', async () => {
    const { stores, editing, controller, clipSpans } = await open();
    expect(clipSpans()).toEqual([['clip-1', 0, 10_500]]);
    stores.ui.setState({ duration: 10.54 });
    expect(clipSpans()).toEqual([['clip-1', 0, 10_540]]);
    expect(controller.history.state.getState().canUndo).toBe(false);

    // Both halves get new ids, so clip-1 is gone. From here on a longer video no longer stretches
    // the last clip: the 460 ms between 10,540 and 11,000 become a trim instead.
    editing.clipCommands.handleClipSplit(4000);
    stores.ui.setState({ duration: 11 });
    expect(clipSpans()).toEqual([
      ['clip-2', 0, 4000],
      ['clip-3', 4000, 10_540],
    ]);
    expect(stores.timeline.getState().trimRegions).toMatchObject([
      { startMs: 10_540, endMs: 11_000 },
    ]);
    // Undo brings back the unedited clip, but over the length known now. Its end is 11,000 rather
    // than the 10,540 it had when it was split.
    controller.history.handleUndo();
    expect(clipSpans()).toEqual([['clip-1', 0, 11_000]]);
    expect(controller.history.state.getState().canUndo).toBe(false);
  });

  // The clips are what the trims leave: without 1000 to 5000, a recording of 8000 ms keeps 0 to
  // 1000 and 5000 to 8000.
  test('come from the trims of an older project, which stays saved', async () => {
    const trimRegions = [{ id: 'trim-1', startMs: 1000, endMs: 5000 }];
    const { clipSpans, stores, controller } = await open({
      editor: { trimRegions },
      durationSeconds: 8,
    });
    expect(clipSpans()).toEqual([
      ['clip-1', 0, 1000],
      ['clip-2', 5000, 8000],
    ]);
    // Two ids were handed out while converting, so the counter has to stand at 3, or the next
    // split would use an id twice.
    expect(stores.regionNumbers.nextClipIdRef.current).toBe(3);
    expect(controller.status.hasUnsavedChanges).toBe(false);
  });

  // Players can report a few milliseconds more than was saved. The clip keeps its end at 5000 and
  // the other 40 ms become a trim, which must not count as a change by the user.
  test('leave a project saved whose video turns out a little longer', async () => {
    const clipRegions = [{ id: 'clip-1', startMs: 0, endMs: 5000 }];
    const { stores, controller } = await open({ editor: { clipRegions }, durationSeconds: 5.04 });
    expect(stores.timeline.getState().trimRegions).toMatchObject([{ startMs: 5000, endMs: 5040 }]);
    expect(controller.status.hasUnsavedChanges).toBe(false);
  });

  test('are edited in one step together with what lies over them', async () => {
    const { stores, editing, controller, clipSpans } = await open();
    // The zoom lies within 0 to 3000, the part that becomes clip-2 after the split. That is why it
    // goes when clip-2 is deleted.
    editing.zoomCommands.handleZoomAdded({ start: 1000, end: 2000 });
    editing.clipCommands.handleClipSplit(3000);
    await settle();
    editing.clipCommands.handleSelectClip('clip-2');
    editing.clipCommands.handleClipDelete('clip-2');
    await settle();
    expect(stores.timeline.getState()).toMatchObject({ zoomRegions: [], selectedClipId: null });
    // The last one stays: without any the whole recording would come back.
    editing.clipCommands.handleClipDelete('clip-3');
    // The refused deletion adds no undo step. The single undo below therefore takes back the
    // deletion of clip-2 and returns its zoom along with it.
    expect(clipSpans()).toHaveLength(1);
    controller.history.handleUndo();
    expect(stores.timeline.getState().zoomRegions).toHaveLength(1);
    expect(clipSpans()).toHaveLength(2);
  });
});

// Adding a zoom selects it, which takes the selection from the clip and opens the zoom section.
test('only one thing is selected, and the settings are about it unless the user has others open', async () => {
  const { stores, editing } = await open();
  const { timeline, ui } = stores;
  editing.clipCommands.handleSelectClip('clip-1');
  editing.zoomCommands.handleZoomAdded({ start: 1000, end: 2000 });
  expect(timeline.getState()).toMatchObject({ selectedClipId: null, selectedZoomId: 'zoom-1' });
  expect(ui.getState().activeEffectSection).toBe('zoom');
  // Once another section was opened by hand, the next zoom is still added, but the section stays
  // on cursor.
  ui.getState().setActiveEffectSection('cursor');
  editing.zoomCommands.handleZoomAdded({ start: 3000, end: 4000 });
  expect(ui.getState().activeEffectSection).toBe('cursor');
  editing.annotationCommands.handleAnnotationAdded({ start: 1000, end: 2000 });
  expect(timeline.getState()).toMatchObject({ selectedZoomId: null });
});

test('captions that were cleared by mistake are in the video again after undo', async () => {
  const { stores, editing, controller } = await open({
    editor: {
      autoCaptions: [{ id: 'caption-1', startMs: 0, endMs: 1000, text: 'hi' }],
      autoCaptionSettings: { enabled: true },
    },
  });
  // One without words isn't among those that come back.
  editing.captionCommands.handleCaptionAdded({ start: 2000, end: 3000 });
  // Lets the added caption be dealt with before the clearing, so that undo has just the clearing
  // to take back.
  await settle();
  editing.captionCommands.handleClearAutoCaptions();
  await settle();
  // Clearing also switches captions off. Undo has to return the switch together with the list, or
  // the captions would be back but not visible.
  expect(stores.timeline.getState().autoCaptionSettings.enabled).toBe(false);
  controller.history.handleUndo();
  const { autoCaptions, autoCaptionSettings } = stores.timeline.getState();
  expect(autoCaptions).toHaveLength(1);
  expect(autoCaptionSettings.enabled).toBe(true);
});

test('a caption that is gone is no longer selected', async () => {
  const { stores, editing } = await open();
  editing.captionCommands.handleCaptionAdded({ start: 0, end: 1000 });
  await settle();
  expect(stores.timeline.getState().selectedCaptionId).not.toBeNull();
  // The list is emptied in the store and not by a caption command, so the selection has to be
  // dropped by what follows the store.
  stores.timeline.getState().setAutoCaptions([]);
  await settle();
  expect(stores.timeline.getState().selectedCaptionId).toBeNull();
});

describe('the projection', () => {
  // The clip shows the recording from 5000 on, so timeline and recording are 5000 ms apart. Zooms
  // are stored in timeline time and captions in recording time, which is why the two are converted
  // in opposite directions.
  const editor = {
    clipRegions: [{ id: 'clip-1', startMs: 0, endMs: 5000, sourceStartMs: 5000, speed: 1 }],
    zoomRegions: [{ id: 'zoom-1', startMs: 1000, endMs: 2000 }],
    autoCaptions: [{ id: 'caption-1', startMs: 6000, endMs: 7000, text: 'hi' }],
  };

  test('puts each list on the clock of its readers, and keeps it while nothing changes', async () => {
    const { stores, editing } = await open({ editor });
    const { projection } = editing;
    expect(projection.effectiveZoomRegions).toMatchObject([[{ startMs: 6000, endMs: 7000 }]]);
    expect(projection.effectiveCaptionRegions).toMatchObject([{ startMs: 1000, endMs: 2000 }]);
    // The playhead is kept in seconds of the recording: 7 there is 7 - 5 = 2 on the timeline.
    stores.ui.setState({ currentTime: 7 });
    expect(projection.timelinePlayheadTime).toBe(2);
    const zooms = projection.effectiveZoomRegions;
    stores.timeline.setState({ selectedZoomId: 'zoom-1' });
    // Compares identity, not contents. A change of selection must return the same array, so that
    // readers comparing by reference see no change.
    expect(projection.effectiveZoomRegions).toBe(zooms);
  });

  // The clips swap the halves of the recording: timeline 0 to 4000 shows 5000 to 9000, and 4000 to
  // 9000 shows 0 to 5000. The caption from 4700 to 5800 crosses the joint at 5000, and only its
  // piece from 5000 on is shown, at 0 to 800.
  test('shows a caption where its footage lies, whatever the order of the clips', async () => {
    const clip = { speed: 1, startMs: 0, endMs: 4000, sourceStartMs: 5000 };
    const clipRegions = [
      { ...clip, id: 'clip-1' },
      { ...clip, id: 'clip-2', startMs: 4000, endMs: 9000, sourceStartMs: 0 },
    ];
    const autoCaptions = [{ id: 'caption-1', startMs: 4700, endMs: 5800, text: 'over the joint' }];
    const { stores, editing, video } = await open({ editor: { clipRegions, autoCaptions } });
    expect(editing.projection.effectiveCaptionRegions).toMatchObject([{ startMs: 0, endMs: 800 }]);
    // Second 2 of the recording lies outside the caption, so selecting it seeks: to 5000, where
    // its shown piece starts, plus 180 ms.
    stores.ui.setState({ currentTime: 2 });
    editing.captionCommands.handleSelectCaption('caption-1');
    expect(video.currentTime).toBeCloseTo(5.18);
    // The part of it that the timeline doesn't show is in the way of others, too.
    editing.captionCommands.handleCaptionAdded({ start: 8000, end: 9000 });
    expect(stores.timeline.getState().autoCaptions).toMatchObject([
      { startMs: 4000, endMs: 4700 },
      { startMs: 4700, endMs: 5800 },
    ]);
  });

  test('carries captions and seeks between timeline and recording', async () => {
    const { stores, editing, video } = await open({ editor });
    // With the clip's offset of 5000, timeline 3000 to 4500 is stored as 8000 to 9500 of the
    // recording.
    editing.captionCommands.handleCaptionAdded({ start: 3000, end: 4500 });
    const { autoCaptions, selectedCaptionId } = stores.timeline.getState();
    expect(autoCaptions.at(-1)).toMatchObject({
      id: selectedCaptionId,
      startMs: 8000,
      endMs: 9500,
    });
    expect(stores.ui.getState().activeEffectSection).toBe('caption');
    // Where the caption isn't still fading in.
    expect(video.currentTime).toBeCloseTo(8.18);
    editing.captionCommands.handleSelectCaption('caption-1');
    expect(video.currentTime).toBeCloseTo(6.18);

    // It is split at the playhead, which stays where it is for that.
    stores.ui.setState({ currentTime: 6.7 });
    editing.captionCommands.handleSelectCaption('caption-1');
    expect(video.currentTime).toBeCloseTo(6.18);
  });
});

// Without keyframes a skip is five seconds, kept within the recording: from 9.98 back to 4.98, and
// forward to 10 instead of 14.98.
test('skipping goes to the nearest marker that is not reached yet, else five seconds', async () => {
  const { stores, editing, video } = await open({ durationSeconds: 10 });
  const skip = (seconds: number) => {
    // Skipping moves the video but not this time, so the skip forward starts from the same place
    // as the skip back.
    stores.ui.setState({ currentTime: seconds });
    editing.playback.handlePreviewSkipBack();
    const back = video.currentTime;
    editing.playback.handlePreviewSkipForward();
    return [back, video.currentTime];
  };
  expect(skip(9.98)).toEqual([4.98, 10]);
  // Out of order on purpose, since the nearest keyframe has to be found by its time and not by its
  // place in the list.
  const keyframes = [8000, 2000, 5000].map((time) => ({ id: `${time}`, time }));
  const nothing = () => {};
  stores.parts.timelineRef.current = {
    addZoom: nothing,
    suggestZooms: nothing,
    splitClip: nothing,
    addAnnotation: nothing,
    addAudio: nothing,
    addCaption: nothing,
    addKeyframe: nothing,
    reveal: nothing,
    deleteSelected: nothing,
    handleKey: () => false,
    showStep: nothing,
    focus: nothing,
    keyframes,
  };
  expect(skip(6)).toEqual([5, 8]);
  // The playhead is 40 ms past the keyframe at 5000, which counts as being on it. Skipping back
  // goes on to 2, or one could never get past a keyframe.
  expect(skip(5.04)).toEqual([2, 8]);
});

describe('zooms for a fresh recording', () => {
  // Samples 10 ms apart that rest in the middle of the picture: 350 of them reach up to 3490 ms.
  const clicks = (count: number): CursorTelemetrySample[] =>
    Array.from({ length: count }, (_, index) => ({ timeMs: index * 10, cx: 0.5, cy: 0.5 }));

  test('are suggested once, half a second after the last telemetry', async () => {
    let samples: CursorTelemetrySample[] = [];
    const { stores, getCursorTelemetry } = await open({ telemetry: () => samples });
    await vi.advanceTimersByTimeAsync(1000);
    // While a fresh recording has no telemetry yet, it is asked for again, so samples that arrive
    // late are still found.
    expect(getCursorTelemetry.mock.calls.length).toBeGreaterThan(1);
    samples = clicks(350);
    await vi.advanceTimersByTimeAsync(350);
    // More telemetry starts the half second anew. The trigger is still 0 after 499 ms and becomes
    // 1 with the next.
    stores.timeline.setState({ cursorTelemetry: clicks(900) });
    await vi.advanceTimersByTimeAsync(499);
    expect(stores.ui.getState().autoSuggestZoomsTrigger).toBe(0);
    await vi.advanceTimersByTimeAsync(1);
    expect(stores.ui.getState().autoSuggestZoomsTrigger).toBe(1);
    // A preview that becomes ready again must not suggest a second time, so the trigger stays at 1
    // however long one waits.
    stores.ui.setState({ isPreviewReady: false });
    stores.ui.setState({ isPreviewReady: true });
    await vi.advanceTimersByTimeAsync(5000);
    expect(stores.ui.getState().autoSuggestZoomsTrigger).toBe(1);
  });

  test('are suggested although the preview was rebuilt in between', async () => {
    const { stores } = await open({ telemetry: () => clicks(9) });
    await vi.advanceTimersByTimeAsync(300);
    // The preview goes away 300 ms in, before the half second is over. The suggestion must not get
    // lost: 500 ms after the preview is back, the trigger is 1.
    stores.ui.setState({ isPreviewReady: false });
    await settle();
    stores.ui.setState({ isPreviewReady: true });
    await vi.advanceTimersByTimeAsync(500);
    expect(stores.ui.getState().autoSuggestZoomsTrigger).toBe(1);
  });

  // Both cases have telemetry, so it isn't a lack of samples that keeps the trigger at 0.
  test.each([
    ['portrait', async () => open({ telemetry: () => clicks(9), videoSize: [1080, 1920] })],
    [
      'already zoomed by the user',
      async () => {
        const opened = await open({ telemetry: () => clicks(9) });
        opened.editing.zoomCommands.handleZoomAdded({ start: 0, end: 1000 });
        // No zoom is left at the end, yet the user has worked on zooms, and that alone rules out
        // suggestions.
        opened.editing.zoomCommands.handleZoomDelete('zoom-1');
        return opened;
      },
    ],
  ])('are not suggested for one that is %s', async (_, openRecording) => {
    const { stores } = await openRecording();
    await vi.advanceTimersByTimeAsync(5000);
    expect(stores.ui.getState().autoSuggestZoomsTrigger).toBe(0);
  });
});

test('a recording that is opened anew has its cursor, and no crop', async () => {
  const telemetry = () => [{ timeMs: 0, cx: 0.5, cy: 0.5 }];
  const { stores, controller } = await open({ telemetry });
  expect(stores.timeline.getState().cursorTelemetry).toHaveLength(1);
  stores.appearance.setState({ cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 } });
  // The path is the same as before, so a reload that only watched for another path would leave the
  // telemetry empty.
  await controller.lifecycle.openBareSource({ sourcePath: '/v/a.mp4', isFreshRecording: false });
  await settle();
  expect(stores.timeline.getState().cursorTelemetry).toHaveLength(1);
  expect(stores.appearance.getState().cropRegion).toEqual(DEFAULT_CROP_REGION);
});

test('sound is added at the playhead on the first free track', async () => {
  const { stores, editing, toasts } = await open({ durationSeconds: 60 });
  const addFile = async (track?: number) => {
    // Replaces the whole bridge, which is enough here because adding a sound needs only the file
    // picker.
    globalThis.quillaryBridge = {
      openAudioFilePicker: async () => ({ success: true, path: '/a.mp3' }),
    };
    vi.stubGlobal(
      'Audio',
      class {
        duration = 30;
        onloadedmetadata = () => {};
        set src(_: string) {
          // The metadata is reported a moment later, as a browser does, so a handler that is set
          // after src is still called.
          queueMicrotask(() => this.onloadedmetadata());
        }
        removeAttribute() {}
        load() {}
      },
    );
    await editing.handleAddAudio(track);
    vi.unstubAllGlobals();
  };
  // Fills track 0 from 40 to 55 seconds. The playhead at 50 lies within it, so asking for track 0
  // fails, while asking for none finds track 1.
  editing.audioCommands.handleAudioAdded({ start: 40_000, end: 55_000 }, '/b.mp3', 0);
  stores.ui.setState({ currentTime: 50 });
  await addFile(0);
  expect(toasts).toEqual(['Cannot place audio here']);
  await addFile();
  // The file lasts 30 seconds, but only 10 are left after the playhead, so the region ends at
  // 60,000 instead of 80,000.
  expect(stores.timeline.getState().audioRegions.at(-1)).toMatchObject({
    id: 'audio-2',
    startMs: 50_000,
    endMs: 60_000,
    trackIndex: 1,
    audioPath: '/a.mp3',
  });

  // Now the film ends at the playhead. There is no room on any track, so the same message comes
  // although no track was asked for.
  editing.clipCommands.handleClipSpanChange('clip-1', { start: 0, end: 50_000 });
  await addFile();
  expect(toasts).toEqual(['Cannot place audio here', 'Cannot place audio here']);
});

test('a new annotation lies where a zoom lets it be seen', async () => {
  const { stores, editing, preview } = await open();
  // The middle of this area is at 25, 35. A position is the upper left corner, so 10, 25 puts the
  // annotation around that middle.
  const seen = { x: 0, y: 10, width: 50, height: 50 };
  stores.parts.videoPlaybackRef.current = { ...preview, seenArea: seen };
  editing.annotationCommands.handleAnnotationAdded({ start: 0, end: 1000 });
  expect(stores.timeline.getState().annotationRegions[0]?.position).toEqual({ x: 10, y: 25 });
});

// Positions are percent of the crop, so another crop needs other numbers for the same place. Here
// 50 in a crop that starts at 0.2 and is 0.8 wide is 20 + 50 * 0.8 = 60 percent of the recording,
// and the width of 20 is 16.
test('an annotation stays over the same part of the recording, however it is cropped', async () => {
  const opened = { x: 0.2, y: 0, width: 0.8, height: 1 };
  const blur = { id: 'annotation-1', type: 'blur', endMs: 5000 };
  const { stores, editing, controller } = await open({
    editor: {
      cropRegion: opened,
      annotationRegions: [{ ...blur, position: { x: 50, y: 40 }, size: { width: 20, height: 10 } }],
    },
  });
  /** Percent of the whole recording. */
  const findHidden = () => {
    const { x, y, width, height } = stores.appearance.getState().cropRegion;
    const [{ position, size } = { position: { x: 0, y: 0 }, size: { width: 0, height: 0 } }] =
      editing.projection.effectiveAnnotationRegions.flat();
    const sides = [
      100 * x + position.x * width,
      100 * y + position.y * height,
      size.width * width,
      size.height * height,
    ];
    // Converting between crops leaves tiny rounding errors, which would make the exact comparisons
    // fail.
    return sides.map((side) => Math.round(1000 * side) / 1000);
  };
  const before = editing.projection.effectiveAnnotationRegions.flat()[0];
  expect(before).toMatchObject({ position: { x: 50, y: 40 }, size: { width: 20, height: 10 } });
  const hidden = findHidden();

  await settle();
  editing.annotationCommands.handleAnnotationPositionChange('annotation-1', { x: 0, y: 0 });
  await settle();
  const { setCropRegion } = stores.appearance.getState();
  setCropRegion({ x: 0.5, y: 0.3, width: 0.4, height: 0.5 });
  // Takes back the move to 0, 0. The old position was stored under the first crop, yet it must
  // again cover 60, 40, 16, 10 of the recording.
  controller.history.handleUndo();
  expect(findHidden()).toEqual(hidden);

  setCropRegion({ ...DEFAULT_CROP_REGION });
  expect(findHidden()).toEqual(hidden);
  // With the whole recording shown, percent of the crop and of the recording are the same. The
  // width stays 16, as moving doesn't touch the size.
  editing.annotationCommands.handleAnnotationPositionChange('annotation-1', { x: 10, y: 70 });
  expect(findHidden()).toEqual([10, 70, 16, 10]);

  await controller.saveActions.saveProject();
  // Reopening the saved project has to give the same place, so what is saved must fit the crop it
  // is saved with.
  await controller.openActions.handleOpenProjectFromLibrary('/p/a.quillary');
  expect(findHidden()).toEqual([10, 70, 16, 10]);
});

// A focus is a fraction of the crop. The middle of the right half is 0.5 + 0.5 * 0.5 = 0.75 of the
// whole width, while cy stays because the height isn't cropped.
test('a zoom shows the same thing after another crop', async () => {
  const { stores, editing } = await open({
    editor: {
      cropRegion: { x: 0.5, y: 0, width: 0.5, height: 1 },
      zoomRegions: [{ id: 'zoom-1', endMs: 5000, focus: { cx: 0.5, cy: 0.4 }, mode: 'manual' }],
    },
  });
  const readFocus = () => editing.projection.effectiveZoomRegions.flat()[0]?.focus;
  expect(readFocus()).toEqual({ cx: 0.5, cy: 0.4 });
  stores.appearance.getState().setCropRegion({ ...DEFAULT_CROP_REGION });
  expect(readFocus()).toEqual({ cx: 0.75, cy: 0.4 });
  // A new focus is meant in the crop of now, so it must be read back without any conversion from
  // the old one.
  editing.zoomCommands.handleZoomFocusChange('zoom-1', { cx: 0.1, cy: 0.1 });
  expect(readFocus()).toEqual({ cx: 0.1, cy: 0.1 });
});

test('an annotation that changes its type and back keeps what was typed', async () => {
  const { stores, editing } = await open();
  const commands = editing.annotationCommands;
  commands.handleAnnotationAdded({ start: 0, end: 1000 });
  commands.handleAnnotationContentChange('annotation-1', 'Mine');
  commands.handleAnnotationTypeChange('annotation-1', 'blur');
  const read = () => stores.timeline.getState().annotationRegions[0];
  // A blur has no content of its own. The typed text has to be kept apart from content, or
  // changing back would find it empty.
  expect(read()).toMatchObject({ type: 'blur', content: '', blurIntensity: 20 });
  commands.handleAnnotationTypeChange('annotation-1', 'text');
  expect(read()?.content).toBe('Mine');
});

test('what changes while the pointer is pressed is undone in one go', async () => {
  const { stores, editing, controller } = await open();
  const { handleAnnotationAdded, handleAnnotationPositionChange } = editing.annotationCommands;
  handleAnnotationAdded({ start: 0, end: 1000 });
  // Ends the step that added the annotation. Otherwise undo could remove it altogether instead of
  // returning it to x 50.
  await settle();
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  field.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  // Losing the focus while the pointer is still down must not end the common step.
  field.blur();
  for (const x of [51, 52, 53]) {
    handleAnnotationPositionChange('annotation-1', { x, y: 50 });
    await vi.advanceTimersByTimeAsync(10);
  }
  window.dispatchEvent(new Event('pointerup'));
  // This change comes right after the release and still belongs to the drag. Undo therefore
  // returns to 50, where it began, and not to 53.
  handleAnnotationPositionChange('annotation-1', { x: 54, y: 50 });
  await vi.advanceTimersByTimeAsync(10);
  controller.history.handleUndo();
  expect(stores.timeline.getState().annotationRegions[0]?.position.x).toBe(50);
});
