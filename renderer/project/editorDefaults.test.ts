/*
 * Checks the helpers behind the editor's defaults, from ratios and colours to motion blur and
 * wallpaper names, and then how wallpapers are looked up through the bridge. Only the last test
 * changes shared state: it puts a fake bridge on `globalThis`, which the hook before it removes
 * even when an assertion fails.
 */
import { afterEach, expect, test } from 'vitest';
import { getAspectRatioValue } from './aspectRatio';
import { normalizeHexColor } from './cursorDefaults';
import { findMatchingMotionPreset, MOTION_PRESETS } from './motionPresets';
import { getTemporalMotionBlurConfig, getTemporalMotionBlurSamples } from './temporalMotionBlur';
import {
  BUNDLED_WALLPAPERS,
  createWallpaperEntry,
  DEFAULT_WALLPAPER,
  isVideoWallpaper,
  listAvailableWallpapers,
  resolveAvailableWallpaper,
} from './wallpapers';

// '0:9' and '1:100000' have the right form, but 0 and 0.00001 lie below the smallest ratio of 1 /
// 100, so they end at 16 / 9 like text that can't be parsed.
test.each([
  ['21:9', undefined, 21 / 9],
  ['4:5', undefined, 0.8],
  ['0:9', undefined, 16 / 9],
  ['a:b', undefined, 16 / 9],
  ['1:2:3', undefined, 16 / 9],
  ['1:100000', undefined, 16 / 9],
  ['native', 2, 2],
  ['native', 0, 16 / 9],
])('the ratio of %s (native %s) is %f', (aspectRatio, nativeRatio, value) => {
  expect(getAspectRatioValue(aspectRatio, nativeRatio)).toBeCloseTo(value, 10);
});

test('colours become six upper-case digits', () => {
  expect(normalizeHexColor(' #a1f ')).toBe('#AA11FF');
  expect(normalizeHexColor('#a1f4', '#000000')).toBe('#000000');
  expect(normalizeHexColor(7, '#000000')).toBe('#000000');
});

test('a motion preset is recognised only by exactly its values', () => {
  // Relies on the order of `MOTION_PRESETS`: the second entry has to be 'smooth'.
  const smooth = MOTION_PRESETS[1]!;
  expect(findMatchingMotionPreset(smooth)).toBe('smooth');
  const changed = { ...smooth, cursorSmoothing: smooth.cursorSmoothing + 0.001 };
  expect(findMatchingMotionPreset(changed)).toBeNull();
});

test('motion blur takes an odd number of samples, weighted towards the middle', () => {
  expect(getTemporalMotionBlurConfig(0.0005)).toBeNull();
  const strongest = getTemporalMotionBlurConfig(2)!;
  expect(strongest.sampleCount).toBe(5);
  expect(strongest.shutterFraction).toBeCloseTo(0.62, 10);
  expect(strongest.weightCurvePower).toBeCloseTo(2.1, 10);
  // An even count is raised to the next odd one, so that one sample can lie exactly in the middle.
  expect(getTemporalMotionBlurConfig(1, { sampleCount: 8 })?.sampleCount).toBe(9);

  const samples = getTemporalMotionBlurSamples(33_333, {
    sampleCount: 5,
    shutterFraction: 0.94,
    weightCurvePower: 1.2,
  });
  // The samples span 33,333 × 0.94, about 31,333 µs. Five of them are a quarter of that apart,
  // about 7,833, and reach half of it to either side.
  expect(samples.map((sample) => Math.round(sample.offsetUs))).toEqual([
    -15667, -7833, 0, 7833, 15667,
  ]);
  const weights = samples.map((sample) => sample.weight);
  expect(weights.reduce((sum, weight) => sum + weight)).toBeCloseTo(1, 10);
  expect(weights[1]).toBeCloseTo(weights[3]!, 10);
  expect(Math.max(...weights)).toBe(weights[2]);
});

test('a wallpaper without a label is named after its file', () => {
  expect(createWallpaperEntry('myGreat_blue-Sky.JPG')).toEqual({
    id: 'mygreat-blue-sky',
    label: 'MyGreat Blue Sky',
    relativePath: 'wallpapers/myGreat_blue-Sky.JPG',
    publicPath: '/wallpapers/myGreat_blue-Sky.JPG',
  });
  // Without separators and extension nothing is left of this name, so a general label takes its
  // place.
  expect(createWallpaperEntry('-- .png').label).toBe('Wallpaper');
  expect(isVideoWallpaper('/wallpapers/wispysky.MP4?v=1')).toBe(true);
  expect(isVideoWallpaper('/wallpapers/a.jpg?b=.mp4')).toBe(false);
  // Here the question mark belongs to the file's name; cutting the path there, as for the query
  // above, would lose '.mp4'.
  expect(isVideoWallpaper('/home/ann/what?.mp4')).toBe(true);
});

afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

test('wallpapers whose files are gone are neither offered nor used', async () => {
  // The fake gives the same names for whatever directory is asked for.
  const listed = (files: string[]) => {
    globalThis.quillaryBridge = { listAssetDirectory: async () => ({ success: true, files }) };
  };
  listed(['levels.jpg', 'notes.txt']);
  expect((await listAvailableWallpapers()).map((entry) => entry.id)).toEqual(['levels']);
  expect(await resolveAvailableWallpaper('/wallpapers/levels.jpg?x')).toBe(
    '/wallpapers/levels.jpg?x',
  );
  expect(await resolveAvailableWallpaper('/wallpapers/gone.jpg')).toBe(DEFAULT_WALLPAPER);
  // A colour names no file, so it is kept although the listing doesn't contain it.
  expect(await resolveAvailableWallpaper('#123456')).toBe('#123456');

  listed(['notes.txt']);
  // `toBe` asks for the very same array: a listing without wallpapers leads back to the bundled
  // ones, not to an empty choice.
  expect(await listAvailableWallpapers()).toBe(BUNDLED_WALLPAPERS);
  globalThis.quillaryBridge = undefined;
  expect(await listAvailableWallpapers()).toBe(BUNDLED_WALLPAPERS);
  // Without a bridge there is no listing to show that the file is gone, so the path stays, while
  // above it gave way to the default.
  expect(await resolveAvailableWallpaper('/wallpapers/gone.jpg')).toBe('/wallpapers/gone.jpg');
});
