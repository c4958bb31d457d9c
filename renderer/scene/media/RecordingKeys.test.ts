/*
 * Has ffmpeg write a real film and checks which key picture `RecordingKeys` finds for a time, and
 * that its data comes from the right place.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { RecordingKeys } from './RecordingKeys';

test('the key pictures of a recording from another program are found, too', async () => {
  const path = join(mkdtempSync(join(tmpdir(), 'keys-')), 'film.mkv');
  // This program begins each part of the file with a checksum.
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=64x64:r=10:d=4'],
    ...['-c:v', 'libx264', '-g', '10', '-bf', '0', path],
  ]);
  const film = readFileSync(path);
  const keys = await RecordingKeys.open(async (start, end) => film.subarray(start, end), 1);
  const found = await Promise.all([500, 1500, 2500, 3500].map((ms) => keys?.find(ms)));
  // A group of 10 pictures at 10 a second starts each second, so 1500 ms belongs to the key at
  // 1000.
  expect(found.map((key) => key?.ms)).toEqual([0, 1000, 2000, 3000]);
  // The first three lie in one cluster.
  const places = found.map((key) => film.indexOf(key!.data));
  // Holds only if the places are distinct and rising, so no two keys may share their data.
  expect(places).toEqual([...new Set(places)].sort((one, other) => one - other));
});
