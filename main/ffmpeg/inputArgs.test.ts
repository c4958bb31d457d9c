/*
 * Checks `inputArgs` with the real FFmpeg and FFprobe, which must be on the search path. One setup
 * run writes a sample of each listed kind into a temporary folder, the first test reads them all
 * back through `inputArgs`, and the folder is deleted at the end. The last test runs no program:
 * it searches the source text for inputs that are passed in another way.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { inputArgs } from './inputArgs';

const folder = mkdtempSync(join(tmpdir(), 'quillary-test-'));
const pathOf = (name: string) => join(folder, name);
const films = ['mp4', 'm4v', 'mov', 'mkv', 'webm', 'avi', 'flv', 'wmv', 'ts'];
const sounds = ['mp3', 'wav', 'm4a', 'ogg', 'opus', 'flac', 'aac'];
const pictures = ['png'];

beforeAll(() => {
  const sources = ['testsrc=s=64x64:d=0.2', 'sine=d=0.2:r=48000'];
  // Options hold for the next output only, so `-vn` and `-frames:v` are repeated for each path.
  // FLV's MP3 sound doesn't take the tone's 48000.
  execFileSync('ffmpeg', [
    ...['-v', 'error', ...sources.flatMap((source) => ['-f', 'lavfi', '-i', source])],
    ...films.flatMap((kind) => [...(kind === 'flv' ? ['-ar', '44100'] : []), pathOf(`x.${kind}`)]),
    ...sounds.flatMap((kind) => ['-vn', pathOf(`x.${kind}`)]),
    ...pictures.flatMap((kind) => ['-frames:v', '1', pathOf(`x.${kind}`)]),
  ]);
});
afterAll(() => rmSync(folder, { recursive: true }));

const read = (path: string) =>
  spawnSync('ffmpeg', ['-v', 'error', ...inputArgs(path), '-f', 'null', '-'], { encoding: 'utf8' });

test('every kind of film, sound and picture can be read, whatever its name', () => {
  for (const kind of [...films, ...sounds, ...pictures]) {
    expect([kind, read(pathOf(`x.${kind}`)).stderr]).toEqual([kind, '']);
  }
  // Matroska under an mp4 name, and read by a relative path that begins with `concat:`; without
  // the `file:` prefix FFprobe would take that for a protocol.
  writeFileSync(pathOf('concat:x.mp4.part'), readFileSync(pathOf('x.mkv')));
  const { stderr } = spawnSync(
    'ffprobe',
    ['-v', 'error', '-of', 'json', ...inputArgs('concat:x.mp4.part')],
    { cwd: folder, encoding: 'utf8' },
  );
  expect(stderr).toBe('');
});

test('no file is handed to FFmpeg in another way', () => {
  const main = fileURLToPath(new URL('..', import.meta.url));
  // Finds `'-i',` before a variable or template; a quoted literal doesn't count.
  const isWay = (name: string) => /'-i',\s+[^'\s]/.test(readFileSync(join(main, name), 'utf8'));
  const sources = readdirSync(main, { recursive: true, encoding: 'utf8' }).filter(
    (name) => /\.ts$/.test(name) && !/\.test\.ts$|\btesting\.ts$/.test(name),
  );
  expect(sources.filter(isWay).sort()).toEqual([
    'ffmpeg/inputArgs.ts',
    // A list of what FFmpeg itself has just written.
    'nativeExport/staticLayout/chunks.ts',
    // Screens.
    'recording/helpers/ffmpegGrab.ts',
  ]);
});
