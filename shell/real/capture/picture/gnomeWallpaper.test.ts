/*
 * Checks which file is picked from a wallpaper description, by the time of day and by the shape of
 * the screen.
 */
import { expect, test } from 'vitest';
import { pickWallpaper } from './gnomeWallpaper';

const begin = `<starttime><year>2024</year><month>1</month><day>1</day><hour>6</hour><minute>0</minute></starttime>`;
/**
 * The slides last 86400 seconds together, so they repeat daily and the year of the start doesn't
 * matter.
 */
const byDay = `<background>${begin}
  <static><duration>36000.0</duration><file>/day.jpg</file></static>
  <transition type="overlay"><duration>7200.0</duration><from>/day.jpg</from><to>/night.jpg</to></transition>
  <static><duration>43200.0</duration><file>/night.jpg</file></static>
</background>`;
const byShape = `<background><static><duration>8640000.0</duration><file>
  <size width="1280" height="1024">/narrow.svg</size>
  <size width="1920" height="1080">/wide.svg</size>
</file></static></background>`;

// The nearest ratio of width to height wins, not the nearest size: 1600 / 1200 is 1.33, closer to
// 1.25 than to 1.78.
test.each<[string, string, [number, number], string]>([
  ['the picture of the day', byDay, [1920, 1080], '/day.jpg'],
  ['the picture that suits the screen', byShape, [3840, 2160], '/wide.svg'],
  ['a narrower one for a narrower screen', byShape, [1600, 1200], '/narrow.svg'],
])('GNOME shows %s', (_, description, [width, height], expected) => {
  const noon = new Date(2026, 5, 1, 12, 0);
  expect(pickWallpaper(description, { width, height }, noon)).toBe(expected);
});

test('GNOME shows another picture at night', () => {
  const size = { width: 1920, height: 1080 };
  // Two o'clock is about 72000 seconds after six, past the 43200 that the day and the transition
  // take.
  expect(pickWallpaper(byDay, size, new Date(2026, 5, 2, 2, 0))).toBe('/night.jpg');
});
