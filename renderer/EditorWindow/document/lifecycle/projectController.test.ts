// @vitest-environment jsdom

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { DEFAULT_CROP_REGION } from '../../../project/frameDefaults';
import type { ClipRegion, ZoomRegion } from '../../../project/types';
import { createTestDocument } from '../testing';

/**
 * Handed to `openStartupDocument` in each test, so what opens first depends on the project or
 * session that the test has put into `main`.
 */
const NO_REQUEST = { smoke: { enabled: false }, dev: {} };
const PATH = '/p/demo.quillary';
/**
 * The number in the id matters: region numbers go on after the highest one that a loaded project
 * contains.
 */
const zoom = (id: string): ZoomRegion => ({
  id,
  startMs: 0,
  endMs: 1000,
  depth: 2,
  focus: { cx: 0.5, cy: 0.5 },
  placedIn: DEFAULT_CROP_REGION,
});
const clip: ClipRegion = { id: 'clip-1', startMs: 0, endMs: 5000, speed: 1 };

let disconnect: (() => void) | undefined;

// Autosave, retries, slow saves and the set-up of a recording all depend on time, which the tests
// move forward by hand.
beforeEach(() => {
  vi.useFakeTimers();
});

afterEach(() => {
  // Still undefined if a test failed before it had connected, hence the optional call.
  disconnect?.();
  disconnect = undefined;
  vi.useRealTimers();
  globalThis.quillaryBridge = undefined;
});

async function start(
  prepare?: (main: ReturnType<typeof createTestDocument>['main']) => void,
  parts?: Parameters<typeof createTestDocument>[0],
) {
  const opened = createTestDocument(parts);
  // Runs before the controller connects and opens anything, so that the startup already finds
  // these files and this session.
  prepare?.(opened.main);
  // Kept before the first await, so that `afterEach` can disconnect even when opening the document
  // fails.
  disconnect = opened.controller.connect();
  await opened.controller.openStartupDocument(NO_REQUEST);
  await settle();
  const { timeline } = opened.stores;
  return {
    ...opened,
    async addZoom(id: string) {
      timeline.getState().setZoomRegions((zooms) => [...zooms, zoom(id)]);
      await settle();
    },
    zoomIds: () => timeline.getState().zoomRegions.map((region) => region.id),
    // Reads the file that was written, not the stores, so comparing it with `zoomIds` shows what
    // is still unsaved. It gives undefined when there is no such file.
    savedZoomIds: (path = PATH) =>
      opened.main.files.get(path)?.editor.zoomRegions?.map((region) => region.id),
  };
}

/**
 * Runs what is due now and lets pending promises go on, without moving the clock. An autosave that
 * waits for its second is therefore not set off by it.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);

const withProject = (main: ReturnType<typeof createTestDocument>['main']) => {
  main.addProject(PATH, '/v/demo.mp4', {
    zoomRegions: [zoom('zoom-4')],
    clipRegions: [clip],
    aspectRatio: '1:1',
  });
  main.current.project = PATH;
};

/** The next save takes half a second. */
function delaySave({ bridge }: ReturnType<typeof createTestDocument>['main']) {
  // The usual implementation is fetched first, because the delayed one calls it after its 500 ms.
  // Being set for one call, the delay doesn't touch later saves.
  const write = bridge.saveProjectFile.getMockImplementation()!;
  bridge.saveProjectFile.mockImplementationOnce(async (...args) => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    return write(...args);
  });
}

describe('the first document', () => {
  test('is the current project, with nothing to save or undo', async () => {
    const { stores, controller, main } = await start(withProject);
    expect(stores.project.getState()).toMatchObject({
      loading: false,
      error: null,
      currentProjectPath: PATH,
      videoSourcePath: '/v/demo.mp4',
      videoPath: 'media:/v/demo.mp4',
      projectNameDraft: 'demo',
    });
    expect(stores.ui.getState()).toMatchObject({ aspectRatio: '1:1', previewVersion: 1 });
    // The project contains zoom-4, so counting goes on at 5 and a new zoom can't get an id that is
    // already taken.
    expect(stores.regionNumbers.nextZoomIdRef.current).toBe(5);
    expect(controller.status.hasUnsavedChanges).toBe(false);
    expect(controller.history.state.getState().canUndo).toBe(false);
    expect(main.current.project).toBe(PATH);
  });

  test('begins with its first clip, wherever the recording has that', async () => {
    // The first clip of the film shows the recording from 4000 ms on, and the second goes back to
    // its beginning. The preview therefore has to start at 4000 / 1000 = 4 seconds, not at 0.
    const clips = [
      { ...clip, id: 'clip-1', startMs: 0, endMs: 1000, sourceStartMs: 4000 },
      { ...clip, id: 'clip-2', startMs: 1000, endMs: 3000, sourceStartMs: 0 },
    ];
    const { stores } = await start((main) => {
      main.addProject(PATH, '/v/demo.mp4', { clipRegions: clips });
      main.current.project = PATH;
    });
    expect(stores.ui.getState()).toMatchObject({
      currentTime: 4,
      playedStretch: { clip: { id: 'clip-1' } },
    });
  });

  test('is else the recording session, with its webcam and the name of its window', async () => {
    const { stores, controller } = await start((main) => {
      main.current.session = {
        videoPath: '/v/recording-1798877700000.mp4',
        windowTitle: 'Postcard',
        webcamPath: '/v/cam.webm',
        timeOffsetMs: 40,
        hideOverlayCursorByDefault: true,
        windowArea: { x: 0.1, y: 0.1, width: 0.8, height: 0.7 },
      };
    });
    expect(stores.appearance.getState().webcam).toMatchObject({
      enabled: true,
      sourcePath: '/v/cam.webm',
      timeOffsetMs: 40,
    });
    expect(stores.appearance.getState().resolvedWebcamVideoUrl).toBe('media:/v/cam.webm');
    // The window's area becomes the crop unchanged, because it already lies within the picture:
    // 0.1 + 0.8 and 0.1 + 0.7 both stay below 1.
    const cropRegion = { x: 0.1, y: 0.1, width: 0.8, height: 0.7 };
    expect(stores.appearance.getState()).toMatchObject({ cropRegion });
    expect(stores.ui.getState()).toMatchObject({ sessionShowCursorOverride: false });
    // This holds the playable URL rather than the local path, as the opener stores what it got
    // from resolving the source.
    expect(stores.automaticEdits.pendingFreshRecordingAutoZoomPathRef.current).toBe(
      'media:/v/recording-1798877700000.mp4',
    );
    expect(controller.status.projectDisplayName).toMatch(/^Postcard, \d+ January, /);
  });

  test('is else none, and the editor says so until one is opened', async () => {
    const { stores, main, controller } = await start();
    expect(stores.project.getState().error).toBe(
      'No video to load. Please record or select a video.',
    );
    withProject(main);
    // Whoever keeps something for the document drops it as soon as another one shows.
    const { documentId } = controller.status;
    // Notes the id at each change of the timeline while the project opens. A set with just the
    // next id proves that the number had risen before the first new region arrived, since
    // `onOpened` runs ahead of `show`.
    const seenIds = new Set<number>();
    stores.timeline.subscribe(() => seenIds.add(controller.status.documentId));
    await controller.openActions.handleOpenProjectFromLibrary(PATH);
    expect(stores.project.getState()).toMatchObject({ error: null, currentProjectPath: PATH });
    expect([...seenIds]).toEqual([documentId + 1]);
  });
});

describe('a fresh recording', () => {
  const withRecording = (main: ReturnType<typeof createTestDocument>['main']) => {
    main.current.session = { videoPath: '/v/new.mp4' };
  };

  test('counts as unchanged while the editor sets it up, and no longer once the user acts', async () => {
    const { stores, controller, addZoom, main } = await start(withRecording);
    // The clip and the first zoom arrive without any interaction, so the baseline moves along with
    // the document and nothing counts as unsaved.
    controller.makeOwnChange(() => stores.timeline.getState().setClipRegions([clip]));
    await addZoom('zoom-1');
    expect(controller.status.hasUnsavedChanges).toBe(false);

    // The space bar is taken as playback and not as an interaction, so the baseline still follows
    // when zoom-2 is added.
    window.dispatchEvent(new KeyboardEvent('keydown', { key: ' ' }));
    await addZoom('zoom-2');
    expect(controller.status.hasUnsavedChanges).toBe(false);

    // From here on the baseline is frozen. It still has two zooms when zoom-3 arrives, and that
    // difference is the first unsaved change.
    window.dispatchEvent(new Event('pointerdown'));
    await addZoom('zoom-3');
    expect(controller.status.hasUnsavedChanges).toBe(true);
    expect(main.unsaved.at(-1)).toBe(true);
  });

  test('is set up after half a minute at the latest', async () => {
    const { controller, addZoom } = await start(withRecording);
    // Setting up requires less than 30 000 ms since the opening. At exactly 30 000 it is over, so
    // zoom-1 is compared with the old baseline, even though the user did nothing.
    await vi.advanceTimersByTimeAsync(30_000);
    await addZoom('zoom-1');
    expect(controller.status.hasUnsavedChanges).toBe(true);
  });

  test('is saved under a name that the dialog asks for, and never by itself', async () => {
    const { controller, stores, addZoom, main } = await start(withRecording);
    // Without this press the zoom would pass for part of the set-up, and there would be no change
    // that autosave could have written.
    window.dispatchEvent(new Event('pointerdown'));
    await addZoom('zoom-1');
    await vi.advanceTimersByTimeAsync(5000);
    expect(main.files.size).toBe(0);

    // Not awaited yet: the answer stays open until the dialog for the name has been submitted.
    const answer = main.askToSaveBeforeClose();
    await settle();
    expect(stores.project.getState()).toMatchObject({
      projectSaveDialogOpen: true,
      projectSaveDialogDraft: 'new',
    });
    // The blanks around the name are there on purpose. The file has to be called Mine.quillary,
    // without them.
    stores.project.getState().setProjectSaveDialogDraft(' Mine ');
    await controller.saveActions.handleProjectSaveDialogSubmit();
    expect(await answer).toBe(true);
    expect(stores.project.getState()).toMatchObject({
      currentProjectPath: '/p/Mine.quillary',
      projectSaveDialogOpen: false,
    });
    expect(controller.status.hasUnsavedChanges).toBe(false);
  });

  test('stays open when the save dialog is dismissed', async () => {
    const { controller, main } = await start(withRecording);
    const answer = main.askToSaveBeforeClose();
    await settle();
    // Dismissing the dialog has to reach the main process as false, which is the answer that keeps
    // the window open.
    controller.lifecycle.resolveProjectSaveDialog(false);
    expect(await answer).toBe(false);
  });
});

test('a project is saved before its picture is drawn, and asked for once', async () => {
  const captureThumbnail = vi.fn(
    () => new Promise<string>((resolve) => setTimeout(resolve, 700, 'data:image/png;base64,AA')),
  );
  const { controller, stores, addZoom, main, toasts } = await start(withProject, {
    captureThumbnail,
  });
  const { saveProject } = controller.saveActions;
  await addZoom('zoom-5');
  await saveProject();
  expect(toasts).toEqual([`Project saved to ${PATH}`]);
  // The fourth argument is the picture. The first write goes out without one, so the user has the
  // file and the message while the drawing still takes its 700 ms.
  expect(main.bridge.saveProjectFile.mock.calls.map((args) => args[3])).toEqual([undefined]);
  await vi.advanceTimersByTimeAsync(700);
  expect(main.bridge.saveProjectFile.mock.lastCall?.[3]).toBe('data:image/png;base64,AA');

  // Of quick saves, the first is drawn, then the last.
  captureThumbnail.mockClear();
  // The first save starts a drawing, and the other two come while it runs. They share one more
  // drawing afterwards, so 2 × 700 = 1400 ms see two in all, not three.
  await Promise.all([saveProject(), saveProject(), saveProject()]);
  expect(captureThumbnail).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(1400);
  expect(captureThumbnail).toHaveBeenCalledTimes(2);

  // Both calls need a name and have to share one dialog. The single answer below settles the two
  // of them, and no second dialog may open after it.
  const answers = [saveProject(true), saveProject(true)];
  await settle();
  controller.lifecycle.resolveProjectSaveDialog(false);
  expect(await Promise.all(answers)).toEqual([false, false]);
  await settle();
  expect(stores.project.getState().projectSaveDialogOpen).toBe(false);
});

describe('autosave', () => {
  test('writes once, a second after the last change, and keeps the picture', async () => {
    const { addZoom, savedZoomIds, main, toasts } = await start(withProject);
    await addZoom('zoom-5');
    // The clock stands at 900 when zoom-6 starts the wait anew. At 1800 only 900 ms have gone by
    // since that change, so nothing is written until 1900.
    await vi.advanceTimersByTimeAsync(900);
    await addZoom('zoom-6');
    await vi.advanceTimersByTimeAsync(900);
    expect(main.bridge.saveProjectFile).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(100);
    expect(savedZoomIds()).toEqual(['zoom-4', 'zoom-5', 'zoom-6']);
    await vi.advanceTimersByTimeAsync(5000);
    expect(main.bridge.saveProjectFile).toHaveBeenCalledTimes(1);
    // An undefined picture leaves the one in the file alone, whereas null would remove it.
    expect(main.bridge.saveProjectFile.mock.calls[0]?.[3]).toBeUndefined();
    expect(toasts).toEqual([]);
  });

  test('tells that it failed, and tries again by itself', async () => {
    const { addZoom, savedZoomIds, main, toasts } = await start(withProject);
    const full = { success: false as const, message: 'The disk is full' };
    // Two attempts fail, and the third gets the usual implementation again. Both failures fall
    // within the first 20 seconds, each with its own message, and the successful attempt within
    // the next ten.
    main.bridge.saveProjectFile.mockResolvedValueOnce(full).mockResolvedValueOnce(full);
    await addZoom('zoom-5');
    await vi.advanceTimersByTimeAsync(20_000);
    expect(savedZoomIds()).toEqual(['zoom-4']);
    expect(toasts).toEqual(Array(2).fill('Your last changes aren’t saved yet'));
    await vi.advanceTimersByTimeAsync(10_000);
    expect(savedZoomIds()).toEqual(['zoom-4', 'zoom-5']);
  });

  test('waits as long as the user is asked whether to keep the changes', async () => {
    const { addZoom, savedZoomIds, main } = await start(withProject);
    await addZoom('zoom-5');
    // The wait for zoom-5 has already begun at this point, so the hold has to stop an autosave
    // that is under way as well as the one for zoom-6.
    main.holdAutosave(true);
    await addZoom('zoom-6');
    await vi.advanceTimersByTimeAsync(5000);
    expect(savedZoomIds()).toEqual(['zoom-4']);
    main.holdAutosave(false);
    await vi.advanceTimersByTimeAsync(1000);
    expect(savedZoomIds()).toEqual(['zoom-4', 'zoom-5', 'zoom-6']);
  });

  test('leaves alone what the editor changes by itself', async () => {
    const { stores, controller, main } = await start(withProject);
    const { setTrimRegions } = stores.timeline.getState();
    // Made as a change of the editor's own, this trim must neither start an autosave nor make the
    // document count as changed. The same edit by the user would do both.
    controller.makeOwnChange(() => setTrimRegions([{ id: 'trim-1', startMs: 5000, endMs: 5010 }]));
    await vi.advanceTimersByTimeAsync(5000);
    expect(main.bridge.saveProjectFile).not.toHaveBeenCalled();
    expect(controller.status.hasUnsavedChanges).toBe(false);
  });
});

describe('opening another document', () => {
  const OTHER = '/p/other.quillary';
  const withTwo = (main: ReturnType<typeof createTestDocument>['main']) => {
    withProject(main);
    main.addProject(OTHER, '/v/other.mp4', { zoomRegions: [zoom('zoom-9')] });
  };

  test('asks first when there are unsaved changes', async () => {
    const { controller, stores, addZoom, zoomIds, savedZoomIds } = await start(withTwo);
    await addZoom('zoom-5');
    const cancelled = controller.openActions.handleOpenProjectFromLibrary(OTHER);
    // The question can be read without waiting, because nothing is awaited between the call and
    // the opening of the dialog.
    expect(stores.project.getState().unsavedChangesDialogQuestion).toMatch(/open another/);
    controller.lifecycle.resolveUnsavedChangesDialog('cancel');
    await cancelled;
    expect(zoomIds()).toEqual(['zoom-4', 'zoom-5']);

    // Stands for a film exported from the first document. Opening another one has to set the job
    // back to idle, so that the menu doesn't offer it there.
    stores.exportSession.setState({ exportJob: { state: 'saved', path: '/first.mp4' } });
    const discarded = controller.openActions.handleOpenProjectFromLibrary(OTHER);
    // Far longer than the second that autosave waits. As it is paused while the question is open,
    // zoom-5 doesn't reach the file and can still be discarded.
    await vi.advanceTimersByTimeAsync(5000);
    controller.lifecycle.resolveUnsavedChangesDialog('discard');
    await discarded;
    await vi.advanceTimersByTimeAsync(5000);
    expect(zoomIds()).toEqual(['zoom-9']);
    expect(savedZoomIds()).toEqual(['zoom-4']);
    expect(stores.exportSession.getState().exportJob.state).toBe('idle');
  });

  test('waits for a running save', async () => {
    const { controller, addZoom, main, savedZoomIds } = await start(withTwo);
    await addZoom('zoom-5');
    delaySave(main);
    const save = controller.saveActions.saveProject();
    // The save is still running when the user discards the changes. The other project may only be
    // opened after its 500 ms, so nothing has happened at 400 and both are done at 600.
    const opening = controller.openActions.handleOpenProjectFromLibrary(OTHER);
    controller.lifecycle.resolveUnsavedChangesDialog('discard');
    await vi.advanceTimersByTimeAsync(400);
    expect(main.bridge.openProjectFileAtPath).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(200);
    await Promise.all([save, opening]);
    // Discarding doesn't take back a save that had already begun, so zoom-5 is in the file.
    expect(savedZoomIds()).toEqual(['zoom-4', 'zoom-5']);
    expect(main.current.project).toBe(OTHER);
  });

  test('a late answer to a save says nothing about it', async () => {
    const { controller, stores, addZoom, main } = await start(withTwo);
    await addZoom('zoom-5');
    delaySave(main);
    const save = controller.saveActions.saveProject();
    // Goes straight to the opener, past the question and the wait for saves. That way the answer
    // to the save comes when the other project is already showing, and must not put the old path
    // or snapshot back.
    await controller.lifecycle.applyLoadedProject(main.files.get(OTHER), OTHER);
    await vi.advanceTimersByTimeAsync(600);
    await save;
    expect(stores.project.getState().currentProjectPath).toBe(OTHER);
    expect(controller.status.hasUnsavedChanges).toBe(false);
  });

  test('the one asked for last stays, however slow the first is', async () => {
    const { controller, stores, main, zoomIds } = await start(withTwo);
    // Only the first lookup is slow, and it belongs to the first project. When it returns, a
    // higher opening number has been given out, so that project is dropped before it touches a
    // store.
    main.bridge.getLocalMediaUrl.mockImplementationOnce(async (path) => {
      await new Promise((resolve) => setTimeout(resolve, 500));
      return { success: true, url: `media:${path}` };
    });
    const { applyLoadedProject } = controller.lifecycle;
    const slow = applyLoadedProject(main.files.get(PATH), PATH);
    const fast = applyLoadedProject(main.files.get(OTHER), OTHER);
    await vi.advanceTimersByTimeAsync(600);
    expect(await Promise.all([slow, fast])).toEqual(['superseded', 'opened']);
    expect(stores.project.getState().currentProjectPath).toBe(OTHER);
    expect(zoomIds()).toEqual(['zoom-9']);
  });

  test('an imported recording comes with its webcam', async () => {
    const { controller, main, stores } = await start(withProject);
    const found = { videoPath: '/v/take2.webm', webcamPath: '/v/take2-webcam.webm' };
    Object.assign(globalThis.quillaryBridge!, {
      openVideoFilePicker: async () => ({ success: true, kind: 'media', path: found.videoPath }),
      async setCurrentVideoPath() {
        // The session changes as a result of setting the source, so the import has to read it
        // afterwards. The offset of 40 is given nowhere but there, which shows that the session
        // was used and not just the reply.
        main.changeSession({ ...found, timeOffsetMs: 40 });
        return { success: true, webcamPath: found.webcamPath };
      },
    });
    await controller.openActions.handleImportMediaOrProject();
    expect(stores.appearance.getState().webcam).toMatchObject({
      enabled: true,
      sourcePath: found.webcamPath,
      timeOffsetMs: 40,
    });
  });

  test('nothing can be edited while the file that replaces the document is chosen', async () => {
    const { controller } = await start(withProject);
    const openVideoFilePicker = vi.fn(async () => {
      // If this fails, the error is caught on the way and becomes a notification, which wouldn't
      // fail the test. That is why the test also checks below that the picker resolved.
      expect(document.body.inert).toBe(true);
      return { success: false, canceled: true };
    });
    Object.assign(globalThis.quillaryBridge!, { openVideoFilePicker });
    await controller.openActions.handleImportMediaOrProject();
    expect(openVideoFilePicker).toHaveResolved();
    expect(document.body.inert).toBe(false);
  });

  test('what is no project is refused and changes nothing', async () => {
    const { controller, main, zoomIds, toasts } = await start(withTwo);
    // A blank path makes the file invalid. The copy replaces the entry as a whole, and the refusal
    // has to come before the source or any store is changed.
    main.files.set(OTHER, { ...main.files.get(OTHER)!, videoPath: '  ' });
    await controller.openActions.handleOpenProjectFromLibrary(OTHER);
    expect(toasts).toEqual(['Invalid project file format']);
    expect(zoomIds()).toEqual(['zoom-4']);
  });
});

describe('the webcam of the main process session', () => {
  test('is followed for the open recording only', async () => {
    const { stores, main } = await start(withProject);
    // This session belongs to another video than the open one, so its webcam must be ignored. The
    // next call names the open video and is followed.
    main.changeSession({ videoPath: '/v/else.mp4', webcamPath: '/v/x.webm' }, true);
    expect(stores.appearance.getState().webcam.sourcePath).toBeNull();
    main.changeSession({ videoPath: '/v/demo.mp4', webcamPath: '/v/x.webm' }, true);
    expect(stores.appearance.getState().webcam).toMatchObject({
      enabled: true,
      sourcePath: '/v/x.webm',
    });
  });

  test('makes a new recording unsaved only when the user changes it', async () => {
    const { stores, controller, main } = await start((fresh) => {
      fresh.current.session = { videoPath: '/v/new.mp4' };
    });
    // Ends the time in which the baseline follows the document. The webcam that arrives next must
    // therefore count as the editor's own change for another reason than the set-up.
    window.dispatchEvent(new Event('pointerdown'));
    main.changeSession({ videoPath: '/v/new.mp4', webcamPath: '/v/cam.webm' });
    await settle();
    expect(stores.appearance.getState().webcam.enabled).toBe(true);
    expect(controller.status.hasUnsavedChanges).toBe(false);
    // The same field changed through the store directly, as the user does it, and now the document
    // is unsaved.
    stores.appearance.getState().setWebcam((webcam) => ({ ...webcam, enabled: false }));
    await settle();
    expect(main.unsaved.at(-1)).toBe(true);
  });

  test('stays with the open document when the video is named once more', async () => {
    const { controller, main } = await start((fresh) => {
      fresh.current.session = { videoPath: '/v/new.mp4' };
    });
    await controller.lifecycle.syncActiveVideoSource('/v/new.mp4');
    // The video is the one already open, so the project path is kept. Importing a file passes
    // false here instead.
    expect(main.bridge.setCurrentVideoPath).toHaveBeenLastCalledWith('/v/new.mp4', {
      preserveProjectPath: true,
    });
  });

  test('does not undo what the user changed since we asked for it', async () => {
    const { stores, main, controller } = await start(withProject);
    const { setWebcam } = stores.appearance.getState();
    main.bridge.setCurrentRecordingSession.mockImplementationOnce(async (session) => {
      // The user switches the webcam off while the request is still on its way. The session that
      // comes back names a webcam, but must not switch it on again.
      setWebcam((webcam) => ({ ...webcam, enabled: false }));
      main.changeSession(session, true);
      return { success: true };
    });
    await controller.lifecycle.syncActiveVideoSource('/v/demo.mp4', '/v/cam.webm');
    expect(stores.appearance.getState().webcam.enabled).toBe(false);
  });
});

test('a copy stays a project of its own when an autosave has waited for its name', async () => {
  const { controller, stores, addZoom, main } = await start(withProject);
  await addZoom('zoom-5');
  const saving = controller.saveActions.handleSaveProjectAs();
  await settle();
  stores.project.setState({ projectSaveDialogDraft: 'copy' });
  // Longer than the second of autosave, so the save for zoom-5 falls due while the dialog still
  // waits for the name of the copy.
  await vi.advanceTimersByTimeAsync(1500);
  await controller.saveActions.handleProjectSaveDialogSubmit();
  await saving;
  // Gives an autosave that was held up the time to run, since it could write the id of the first
  // project into the copy.
  await vi.advanceTimersByTimeAsync(1500);
  expect(main.files.get('/p/copy.quillary')?.projectId).toBe('id of /p/copy.quillary');
});

test('a project that is saved on closing gets its picture, also when its name was being asked for', async () => {
  const captureThumbnail = async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    return 'data:image/png;base64,';
  };
  const { controller, stores, main } = await start(
    (fresh) => {
      fresh.current.session = { videoPath: '/v/new.mp4' };
    },
    { captureThumbnail },
  );
  const saving = controller.saveActions.handleSaveProject();
  await settle();
  // The window is closed while the dialog of the first save is still open. One submitted name has
  // to serve both, and closing must still bring the picture along.
  const closing = main.askToSaveBeforeClose();
  stores.project.setState({ projectSaveDialogDraft: 'new' });
  await controller.saveActions.handleProjectSaveDialogSubmit();
  await saving;
  expect(main.bridge.saveProjectFile).not.toHaveBeenCalled();
  // A promise can't be asked whether it is settled, so this flag notes it. Drawing takes 500 ms:
  // closing still waits at 400 and is through at 600.
  let isClosed = false;
  void closing.then(() => {
    isClosed = true;
  });
  await vi.advanceTimersByTimeAsync(400);
  expect(isClosed).toBe(false);
  await vi.advanceTimersByTimeAsync(200);
  expect(isClosed).toBe(true);
  expect(main.bridge.saveProjectFile.mock.lastCall?.[3]).toBe('data:image/png;base64,');
});

test('renaming waits for a running save, so that it does not bring the old file back', async () => {
  const { controller, stores, main } = await start(withProject);
  delaySave(main);
  const save = controller.saveActions.saveProject();
  // Submitting takes the name from this draft, and the blanks around it have to be gone in the
  // call below.
  stores.project.setState({ isEditingProjectName: true, projectNameDraft: ' New ' });
  const renaming = controller.saveActions.handleProjectNameSubmit();
  await vi.advanceTimersByTimeAsync(400);
  // The running save takes 500 ms, so at 400 the renaming must not have reached the main process.
  // After 200 more both can finish.
  expect(main.bridge.saveProjectFileNamed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  await Promise.all([save, renaming]);
  // No thumbnail could be made, so none is sent: `null` would remove the old one.
  expect(main.bridge.saveProjectFileNamed.mock.calls[0]?.slice(1)).toEqual([
    'New',
    undefined,
    'rename',
  ]);
  expect(stores.project.getState()).toMatchObject({
    currentProjectPath: '/p/New.quillary',
    isEditingProjectName: false,
  });
});
