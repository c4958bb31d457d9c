/*
 * Checks the stores of one editor window by calling their actions and reading the state back.
 * Nearly all tests build a full set from the default preferences, because stores of one set work
 * together: the UI store's crop and cursor actions read and write the appearance store. The export
 * test also puts a bridge on the global object, which is taken away after each test so that none
 * finds another's.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createAppearanceStore } from './appearanceStore';
import { DEFAULT_EDITOR_PREFERENCES } from './editorPreferences';
import { createEditorStores } from './editorStores';
import { isCropped, isCursorShown } from './editorUiStore';

const createStores = () => createEditorStores(DEFAULT_EDITOR_PREFERENCES);

afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

test('setters take a value or a function, and an identical value announces nothing', () => {
  const { timeline } = createStores();
  const listener = vi.fn();
  timeline.subscribe(listener);
  const { setSelectedZoomId, setSourceAudioFallbackRefreshKey } = timeline.getState();
  setSelectedZoomId('zoom-1');
  setSourceAudioFallbackRefreshKey((key) => key + 1);
  setSourceAudioFallbackRefreshKey((key) => key + 1);
  expect(timeline.getState()).toMatchObject({
    selectedZoomId: 'zoom-1',
    sourceAudioFallbackRefreshKey: 2,
  });
  // One announcement for each call so far: the selection becomes zoom-1, and the key goes from 0
  // to 1 to 2.
  expect(listener).toHaveBeenCalledTimes(3);
  setSelectedZoomId('zoom-1');
  expect(listener).toHaveBeenCalledTimes(3);
});

test('a look that knows no zoom durations starts with the fallbacks, not with a preset', () => {
  const { zoomInDurationMs: _, ...preferences } = DEFAULT_EDITOR_PREFERENCES;
  expect(createAppearanceStore(preferences).getState().zoomInDurationMs).toBe(1522.575);
  expect(createAppearanceStore(DEFAULT_EDITOR_PREFERENCES).getState().zoomInDurationMs).toBe(200);
});

test('cancelling the crop editor puts the crop back, closing it keeps the change', () => {
  const { ui, appearance } = createStores();
  const crop = { x: 0.1, y: 0, width: 0.9, height: 1 };
  // Kept to compare by identity: cancelling puts back the very object that opening the editor
  // remembered, so opening has to come before the change.
  const before = appearance.getState().cropRegion;
  ui.getState().handleOpenCropEditor();
  appearance.getState().setCropRegion(crop);
  ui.getState().handleCancelCropEditor();
  expect(appearance.getState().cropRegion).toBe(before);

  ui.getState().handleOpenCropEditor();
  appearance.getState().setCropRegion(crop);
  ui.getState().handleCloseCropEditor();
  expect(appearance.getState().cropRegion).toBe(crop);
  expect(ui.getState().showCropModal).toBe(false);
});

test('a recording can hide the cursor until the user says otherwise', () => {
  const { ui, appearance } = createStores();
  const isShown = () => isCursorShown(ui.getState(), appearance.getState());
  ui.getState().applySessionPresentation({ videoPath: '/a', hideOverlayCursorByDefault: true });
  expect(isShown()).toBe(false);
  // Clears the recording's override and writes true to the appearance store, so the cursor stays
  // shown when the session goes away.
  ui.getState().handleShowCursorChange(true);
  expect(isShown()).toBe(true);
  ui.getState().applySessionPresentation(null);
  expect(isShown()).toBe(true);
});

test('less than half a percent does not count as cropped', () => {
  expect(isCropped({ x: 0.004, y: 0, width: 0.992, height: 1 })).toBe(false);
  // 0.005 × 100 is 0.5, which Math.round takes up to 1; above, the left and right insets come to
  // 0.4 and go down to 0.
  expect(isCropped({ x: 0.005, y: 0, width: 0.992, height: 1 })).toBe(true);
});

test('the names of merged sections show the section they are part of', () => {
  const { ui } = createStores();
  ui.getState().setActiveEffectSection('cursor');
  ui.getState().setActiveEffectSection('crop');
  expect(ui.getState().activeEffectSection).toBe('scene');
});

test('forgetting an export that waits to be saved deletes its file', () => {
  // Must return a promise, because the caller chains a catch on the result.
  const discardExportedTemp = vi.fn(async () => ({ success: true as const }));
  globalThis.quillaryBridge = { discardExportedTemp };
  const session = createStores().exportSession;
  const { setExportJob, discardExportJob } = session.getState();
  const pendingSave = { fileName: 'a.mp4', tempFilePath: '/tmp/a' };
  setExportJob({ state: 'unsaved', pendingSave, error: 'Canceled' });
  discardExportJob();
  // The first call has already set the job to idle, so this one finds no file and the bridge is
  // called just once.
  discardExportJob();
  expect(discardExportedTemp.mock.calls).toEqual([['/tmp/a']]);
  expect(session.getState().exportJob).toEqual({ state: 'idle' });
});
