/*
 * Checks how the desktop's monitors, scale and settings are read, and how a rectangle or point is
 * matched to a display. The binary replies are built by hand, byte by byte, so no X server is
 * needed. Sizes and offsets in these builders have to agree with what the parsers read.
 */
import { expect, test } from 'vitest';
import type { Display } from '../../index';
import { parseMonitors, parseScale } from './readMonitors';
import { createScreens } from './screens';
import { hasDarkTheme, parseDesktopSettings } from './xsettings';

/** As the server sends it: a list of monitors, each followed by its outputs. */
function monitorsReply(
  monitors: { name: number; primary: number; place: number[]; outputs: number[] }[],
): Buffer {
  const header = Buffer.alloc(24);
  header.writeUInt32LE(monitors.length, 4);
  const parts = monitors.map(({ name, primary, place, outputs }) => {
    // Entries vary in length: 24 bytes, then 4 for each output. With two outputs the first takes
    // 32, so the second begins at byte 56 of the reply.
    const part = Buffer.alloc(24 + outputs.length * 4);
    part.writeUInt32LE(name, 0);
    part.writeUInt8(primary, 4);
    part.writeUInt16LE(outputs.length, 6);
    // Signed, because a monitor left of the primary one has a negative x.
    for (const [index, value] of place.entries()) part.writeInt16LE(value, 8 + index * 2);
    for (const [index, output] of outputs.entries()) part.writeUInt32LE(output, 24 + index * 4);
    return part;
  });
  return Buffer.concat([header, ...parts]);
}

test('monitors are read past the outputs of those before them', () => {
  const reply = monitorsReply([
    { name: 300, primary: 0, place: [-1280, 56, 1280, 1024], outputs: [70, 71] },
    { name: 301, primary: 1, place: [0, 0, 1920, 1080], outputs: [72] },
    { name: 302, primary: 0, place: [1920, 0, 800, 600], outputs: [] },
  ]);
  // The first output gives the id; the last monitor has none and falls back to its own number,
  // 302. The order is still that of the reply, as parseMonitors doesn't sort.
  expect(parseMonitors(reply)).toEqual([
    { id: 70, isPrimary: false, place: { x: -1280, y: 56, width: 1280, height: 1024 } },
    { id: 72, isPrimary: true, place: { x: 0, y: 0, width: 1920, height: 1080 } },
    { id: 302, isPrimary: false, place: { x: 1920, y: 0, width: 800, height: 600 } },
  ]);
});

// 96 dpi counts as 1, so 120 gives 1.25, while 72 is raised to 1. A window scale of 2 multiplies
// only a smaller text scale: 1.25 becomes 2.5.
test.each([
  ['Xft.antialias:\t1\nXft.dpi:\t192\n', 2],
  ['Xft.dpi: 120', 1.25],
  ['Xft.dpi:\t72', 1],
  ['*dpi: 300', 1],
  ['', 1],
  ['', 2, 2],
  ['Xft.dpi:\t120', 2.5, 2],
  // Such a desktop has enlarged its texts already.
  ['Xft.dpi:\t192', 2, 2],
])('the resources %j mean a scale of %d', (resources, scale, windowScale?: number) => {
  expect(parseScale(resources, windowScale)).toBe(scale);
});

test('the desktop tells of its look in numbers and texts, with colours between them', () => {
  // A negative value wraps to its unsigned form, so -1 is stored as 0xffffffff and has to be read
  // back as signed.
  const number = (value: number) => Buffer.from(Uint32Array.of(value).buffer);
  // Names are filled up with zeros to a multiple of 4 bytes: the 10 of 'Gtk/Accent' take 12.
  const setting = (kind: number, name: string, ...value: Buffer[]) =>
    Buffer.concat([
      Buffer.from([kind, 0, name.length, 0]),
      Buffer.from(name.padEnd((name.length + 3) & ~3, '\0')),
      number(7),
      ...value,
    ]);
  const settings = parseDesktopSettings(
    Buffer.concat([
      ...[0, 9, 4].map(number),
      setting(0, 'Gdk/WindowScalingFactor', number(2)),
      setting(2, 'Gtk/Accent', number(1), number(2)),
      setting(1, 'Net/ThemeName', number(12), Buffer.from('Adwaita-dark')),
      setting(0, 'Net/Last', number(-1)),
    ]),
  );
  // The colour is left out, yet the settings after it are right only if its 8 bytes were skipped
  // exactly.
  expect([...settings]).toEqual([
    ['Gdk/WindowScalingFactor', 2],
    ['Net/ThemeName', 'Adwaita-dark'],
    ['Net/Last', -1],
  ]);
  expect(hasDarkTheme(settings)).toBe(true);
  expect(hasDarkTheme(parseDesktopSettings(Buffer.alloc(0)))).toBe(false);
});

test('a rectangle belongs to the display it covers most, or else to the nearest', () => {
  const display = (id: number, x: number): Display => {
    const bounds = { x, y: 0, width: 1000, height: 800 };
    return { id, bounds, workArea: bounds, scaleFactor: 1 };
  };
  const screens = createScreens(
    () => [display(1, 0), display(2, 1000)],
    () => () => {},
  );
  // It covers 100 pixels of the first display's width and 200 of the second's.
  expect(screens.matching({ x: 900, y: 0, width: 300, height: 100 }).id).toBe(2);
  // This one touches neither display; the second, ending at x 2000, is nearer.
  expect(screens.matching({ x: 2500, y: 900, width: 10, height: 10 }).id).toBe(2);
  expect(screens.nearestTo({ x: -50, y: 400 }).id).toBe(1);
});
