/*
 * Runs the presets store on real editor stores, with a settings bridge that is a plain object in
 * memory. The tests save looks through the name draft and the submit action, change the stores
 * directly, and then ask which preset is current or apply one. Toasts are collected as text, and
 * the undo action that came with one can be called afterwards. A newly saved preset goes to the
 * front, so index 0 means the latest one saved.
 */
import { afterEach, expect, test } from 'vitest';
import { DEFAULT_CROP_REGION } from '../../../project/frameDefaults';
import { DEFAULT_EDITOR_PREFERENCES } from '../editorPreferences';
import { createEditorStores } from '../editorStores';
import { createCurrentPresetReader, createEditorPresetsStore } from './editorPresetsStore';

// The bridge is a global that outlives a test, so it is taken away before another test can find
// it.
afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

/**
 * Each call starts with empty settings. The bridge is put in place before the presets store is
 * created, because that store loads its presets during creation.
 */
function createPresets() {
  let canStore = true;
  const stored: Record<string, unknown> = {};
  globalThis.quillaryBridge = {
    getAppSetting: (key) => stored[key] ?? null,
    setAppSetting: (key, value) => {
      // A refusal leaves the stored value as it was and answers false, as a failed write does.
      if (canStore) stored[key] = value;
      return canStore;
    },
  };
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const toasts: string[] = [];
  let undo = () => {};
  const toast = (text: string, options?: { action?: { onClick(): void } }) => {
    toasts.push(text);
    // A toast without an action leaves the former undo in place.
    undo = options?.action?.onClick ?? undo;
  };
  const presets = createEditorPresetsStore({
    stores,
    notify: { success: toast, error: toast, info: toast, warning: toast },
  });
  const findCurrent = createCurrentPresetReader(stores, presets);
  return {
    stores,
    presets,
    toasts,
    // The variable is read at the time of the call. Handing out `undo` itself would give tests the
    // empty function it starts with.
    undo: () => undo(),
    // One reader serves the whole test, so its remembered answer is tested along with the
    // comparison.
    currentName: () => findCurrent()?.name ?? null,
    save(name: string) {
      presets.getState().setPresetNameDraft(name);
      presets.getState().handleSavePresetSubmit();
    },
    refuseStoring() {
      canStore = false;
    },
  };
}

test('the preset that the look matches is the current one', () => {
  const { stores, save, currentName } = createPresets();
  save(' My  look ');
  expect(currentName()).toBe('My look');
  const { wallpaper, setWallpaper } = stores.appearance.getState();
  setWallpaper('#000000');
  expect(currentName()).toBeNull();
  // Nothing is applied here: going back to the saved values is enough to make the preset current
  // again.
  setWallpaper(wallpaper);
  expect(currentName()).toBe('My look');
});

test('applying a preset changes the whole look but neither removes the speaker nor moves him in time', () => {
  const { stores, presets, save, currentName, undo } = createPresets();
  stores.ui.setState({ aspectRatio: '1:1' });
  stores.exportSettings.setState({ exportFormat: 'gif' });
  save('Square');
  stores.ui.setState({ aspectRatio: '16:9' });
  stores.exportSettings.setState({ exportFormat: 'mp4' });
  const gaps = [{ startMs: 1000, endMs: null }];
  const recorded = { enabled: true, sourcePath: '/cam.webm', timeOffsetMs: 120, gaps };
  // Size is part of the look, while the switch, the file, the offset and the gaps belong to the
  // recording.
  stores.appearance.getState().setWebcam((webcam) => ({ ...webcam, ...recorded, size: 90 }));
  presets.getState().handleApplyEditorPreset(presets.getState().editorPresets[0]!.id);
  expect(stores.ui.getState().aspectRatio).toBe('1:1');
  expect(stores.exportSettings.getState().exportFormat).toBe('gif');
  // The size goes from 90 back to the 40 it had when "Square" was saved, and the recording's own
  // values stay.
  expect(stores.appearance.getState().webcam).toMatchObject({ ...recorded, size: 40 });
  expect(currentName()).toBe('Square');
  undo();
  expect(stores.ui.getState().aspectRatio).toBe('16:9');
  expect(stores.appearance.getState().webcam).toMatchObject({ ...recorded, size: 90 });
});

test('the preset of a film without crop and captions leaves those of another one alone', () => {
  const { stores, presets, save, currentName, undo } = createPresets();
  save('Plain');
  const apply = () =>
    presets.getState().handleApplyEditorPreset(presets.getState().editorPresets[0]!.id);
  const cropRegion = { x: 0.1, y: 0.2, width: 0.5, height: 0.5 };
  stores.appearance.setState(({ webcam }) => ({
    cropRegion,
    webcam: { ...webcam, cropRegion },
    wallpaper: '#000000',
  }));
  stores.timeline.setState(({ autoCaptionSettings }) => ({
    autoCaptionSettings: { ...autoCaptionSettings, enabled: true },
  }));
  apply();
  expect(stores.appearance.getState()).toMatchObject({ cropRegion, webcam: { cropRegion } });
  expect(stores.timeline.getState().autoCaptionSettings.enabled).toBe(true);
  // The crops still differ from those saved in "Plain", yet it counts as current, since applying
  // it would change nothing.
  expect(currentName()).toBe('Plain');

  // This preset goes to the front, so `apply` now means "Cropped".
  save('Cropped');
  stores.appearance.setState({ cropRegion: DEFAULT_CROP_REGION });
  apply();
  expect(stores.appearance.getState().cropRegion).toEqual(cropRegion);
  // Undo brings back the uncropped picture too, although applying a preset without a crop would
  // have kept the crop.
  undo();
  expect(stores.appearance.getState().cropRegion).toEqual(DEFAULT_CROP_REGION);
});

test('a preset from before the speech model leaves it in use', () => {
  const { stores, presets, save, currentName } = createPresets();
  save('Old');
  stores.ui.setState({ whisperModelPath: '/small.bin' });
  expect(currentName()).toBe('Old');
  presets.getState().handleApplyEditorPreset(presets.getState().editorPresets[0]!.id);
  expect(stores.ui.getState().whisperModelPath).toBe('/small.bin');
});

test('names are needed once each, and what could not be stored is not shown', () => {
  const { presets, save, toasts, refuseStoring } = createPresets();
  save('  ');
  save('Look');
  // Differs from "Look" only in case, which counts as the same name.
  save('LOOK');
  refuseStoring();
  save('Other');
  presets.getState().handleDeleteEditorPreset(presets.getState().editorPresets[0]!.id);
  expect(toasts).toEqual([
    'Enter a preset name.',
    'Saved preset "Look"',
    'A preset with that name already exists.',
    'That preset could not be saved. Try again.',
    'That preset could not be deleted. Try again.',
  ]);
  // Neither failure touched the list: "Other" was not added and "Look" was not removed.
  expect(presets.getState().editorPresets).toHaveLength(1);
});
