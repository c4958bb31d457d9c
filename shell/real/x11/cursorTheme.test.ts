/*
 * Checks that a cursor finder names a picture from theme files. Each finder test writes small
 * cursor files into a temporary home, passes that folder as HOME and asks for the same pixels
 * again. The home is removed when its test ends, whether or not it passed.
 */
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createCursorFinder, toStyleName } from './cursorTheme';

/** A theme's file with one picture, after an entry that is none. */
function cursorFile(width: number, height: number, pixels: Buffer): Buffer {
  // Four letters and nine numbers of 4 bytes fill 40 bytes, so the picture's 36-byte head begins
  // right after them.
  const start = 40;
  const numbers = [16, 0x10000, 2, 0xfffe0001, 1, 0, 0xfffd0002, 24, start];
  const head = [36, 0xfffd0002, 24, 1, width, height, 0, 0, 0];
  const bytes = Buffer.alloc(start + 36);
  bytes.write('Xcur');
  for (const [index, number] of numbers.entries()) bytes.writeUInt32LE(number, 4 + index * 4);
  for (const [index, number] of head.entries()) bytes.writeUInt32LE(number, start + index * 4);
  return Buffer.concat([bytes, pixels]);
}

test('a cursor without a name is known by its picture in a theme, also beside a broken one', async () => {
  const home = await mkdtemp(join(tmpdir(), 'cursors-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const theme = join(home, '.icons/Mine/cursors');
  await mkdir(theme, { recursive: true });
  const pixels = Buffer.from(Array.from({ length: 24 }, (_, index) => index));
  await writeFile(join(theme, 'hand2'), cursorFile(2, 3, pixels));
  // Cut at byte 50, the file ends before the width at byte 56, so reading it throws. 'text' is
  // read before 'hand2', so the error must not end the search.
  await writeFile(join(theme, 'text'), cursorFile(2, 3, pixels).subarray(0, 50));
  const find = createCursorFinder({ HOME: home });
  expect(await find({ width: 2, height: 3 }, pixels)).toBe('pointer');
  // The bytes and their hash are the same; only the size in the key, 3x2 instead of 2x3, differs.
  expect(await find({ width: 3, height: 2 }, pixels)).toBeNull();
});

test('a cursor is known by its present name where older ones lead to the same picture', async () => {
  const home = await mkdtemp(join(tmpdir(), 'cursors-'));
  onTestFinished(() => rm(home, { recursive: true }));
  const theme = join(home, '.icons/Mine/cursors');
  await mkdir(theme, { recursive: true });
  const pictures = { default: Buffer.alloc(24, 1), grab: Buffer.alloc(24, 2) };
  for (const [name, pixels] of Object.entries(pictures)) {
    await writeFile(join(theme, name), cursorFile(2, 3, pixels));
  }
  // Both links carry names listed for other styles, 'grabbing' and 'pointer'. The first name
  // stored for a picture stays, so 'grab' would come out as 'pointer' if 'hand1' were read before
  // it.
  await symlink('default', join(theme, 'dnd-move'));
  await symlink('grab', join(theme, 'hand1'));
  const find = createCursorFinder({ HOME: home });
  for (const [name, pixels] of Object.entries(pictures)) {
    expect(await find({ width: 2, height: 3 }, pixels)).toBe(name);
  }
});

test('old names of cursors have new ones', () => {
  expect(['xterm', 'text', 'sb_h_double_arrow', 'left_ptr'].map(toStyleName)).toEqual([
    'text',
    'text',
    'ew-resize',
    'default',
  ]);
});
