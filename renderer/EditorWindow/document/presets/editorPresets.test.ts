/*
 * Checks how stored preferences and presets are read back: old, malformed or partial values have
 * to come out usable. A plain object stands in for the bridge's settings store and is replaced
 * before each test, so nothing saved by one test reaches the next.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import {
  DEFAULT_EDITOR_PREFERENCES,
  EDITOR_PREFERENCES_KEY,
  loadEditorPreferences,
  mergeEditorSettings,
  normalizeEditorPreferences,
  saveEditorPreferences,
} from '../editorPreferences';
import { normalizePresetSnapshot, normalizePresets, presetSnapshotKey } from './editorPresets';

let stored: Record<string, unknown>;

beforeEach(() => {
  stored = {};
  globalThis.quillaryBridge = {
    // A key never written reads as null.
    getAppSetting: (key) => stored[key] ?? null,
    setAppSetting: (key, value) => {
      stored[key] = value;
      return true;
    },
  };
});

afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

describe('preferences', () => {
  test('a border radius without a unit was stored in pixels', () => {
    // The bare 54 is converted and gives 5, while 12 marked as percent stays 12.
    expect(normalizeEditorPreferences({ borderRadius: 54 }).borderRadius).toBe(5);
    const inPercent = { borderRadius: 12, borderRadiusUnit: 'percent' };
    expect(normalizeEditorPreferences(inPercent).borderRadius).toBe(12);
  });

  test('malformed values give the defaults', () => {
    // The height "0" gives "9", the blank model path null, and "no" isn't a boolean, so true
    // applies. Of the wallpapers, the empty, repeated and numeric entries go.
    expect(
      normalizeEditorPreferences({
        customAspectWidth: ' 21:9',
        customAspectHeight: '0',
        customWallpapers: ['/a.png', '', '/a.png', 4],
        whisperModelPath: '  ',
        autoApplyFreshRecordingAutoZooms: 'no',
      }),
    ).toMatchObject({
      customAspectWidth: '21',
      customAspectHeight: '9',
      customWallpapers: ['/a.png'],
      whisperModelPath: null,
      autoApplyFreshRecordingAutoZooms: true,
    });
  });

  test('temporal blur follows the blur that was chosen', () => {
    // The stored 1.5 loses to the chosen blur of 0.5.
    const look = mergeEditorSettings(
      { zoomTemporalMotionBlur: 1.5, zoomMotionBlur: 0.5 },
      DEFAULT_EDITOR_PREFERENCES,
    );
    expect(look.zoomTemporalMotionBlur).toBe(0.5);
  });

  test('saving some fields keeps the others', () => {
    saveEditorPreferences({ customWallpapers: ['/a.png'] });
    // This call names only the wallpaper, so the list must come from the first save.
    saveEditorPreferences({ wallpaper: '#112233' });
    expect(loadEditorPreferences()).toMatchObject({
      wallpaper: '#112233',
      customWallpapers: ['/a.png'],
    });
    // In an array the key is one name; in a bare string, dots would be read as a path.
    expect(stored).toHaveProperty([EDITOR_PREFERENCES_KEY]);
  });
});

describe('presets', () => {
  test('are read newest first, with clean names; one without a name is dropped', () => {
    // The older preset stands first, so the expected order proves the sorting. "text" is no record
    // and is skipped.
    const presets = normalizePresets([
      { id: 'old', name: '  My   look ', createdAt: '2024-01-01', updatedAt: '2024-01-01T10:00Z' },
      { id: 'nameless', name: '  ' },
      { name: 'New', updatedAt: '2025-01-01' },
      'text',
    ]);
    expect(presets.map(({ name }) => name)).toEqual(['New', 'My look']);
    // The preset had no id and gets a random UUID.
    expect(presets[0]?.id).toMatch(/^[0-9a-f-]{36}$/);
    // Dates are rewritten in full ISO form, which lets the sort compare them as strings.
    expect(presets[1]?.updatedAt).toBe('2024-01-01T10:00:00.000Z');
  });

  test('carry no webcam file, and looks that differ only in tuning are the same', () => {
    const snapshot = normalizePresetSnapshot({ webcam: { sourcePath: '/cam.mp4', size: 30 } });
    expect(snapshot.webcam).not.toHaveProperty('sourcePath');
    expect(snapshot.webcam.size).toBe(30);
    const key = presetSnapshotKey(snapshot);
    // The key is made from a snapshot normalized again, and a sample count of 21 leaves no trace
    // in it; a new wallpaper does.
    expect(presetSnapshotKey({ ...snapshot, zoomMotionBlurSampleCount: 21 })).toBe(key);
    expect(presetSnapshotKey({ ...snapshot, wallpaper: '#000000' })).not.toBe(key);
  });
});
