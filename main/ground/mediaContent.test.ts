import { execFileSync } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { isMediaFile } from './mediaContent';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

const films = ['mp4', 'mov', 'webm', 'mkv', 'avi', 'ts', 'flv', 'wmv', '3gp'];
const sounds = ['wav', 'mp3', 'ogg', 'm4a', 'aac', 'flac'];
const pictures = ['png', 'jpg', 'gif', 'webp'];

test('films, sounds and pictures are known by what is in them', async () => {
  const { temp } = createTestContext().directories;
  const name = (extension: string) => join(temp, `film.${extension}`);
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=size=176x144:duration=0.2'],
    ...['-f', 'lavfi', '-i', 'sine=duration=0.2'],
    ...films.flatMap((extension) => ['-map', '0:v', name(extension)]),
    // Many sounds begin without a title, and some in the middle of a frame.
    ...sounds.flatMap((extension) => ['-map', '1:a', '-write_id3v2', '0', name(extension)]),
    ...pictures.flatMap((extension) => ['-map', '0:v', '-frames:v', '1', name(extension)]),
  ]);
  writeFileSync(name('cut.mp3'), readFileSync(name('mp3')).subarray(100));
  writeFileSync(name('svg'), '<?xml version="1.0"?>\n<svg xmlns="http://www.w3.org/2000/svg"/>');
  for (const extension of [...films, ...sounds, ...pictures, 'cut.mp3', 'svg']) {
    expect([extension, await isMediaFile(name(extension))]).toEqual([extension, true]);
  }
});

test.each([
  ['a private key', '-----BEGIN OPENSSH PRIVATE KEY-----\nb3BlbnNzaC1rZXktdjEAAAAA'],
  ['a list that names other files', '#EXTM3U\n#EXTINF:10,\n/home/ada/.ssh/id_rsa\n'],
  ['a text of Windows', '\xff\xfes\0e\0c\0r\0e\0t\0'],
  ['a database', 'SQLite format 3\0'],
])('%s is no film, whatever its name says', async (_, content) => {
  const path = join(createTestContext().directories.temp, 'song.mp3');
  writeFileSync(path, content, 'latin1');
  expect(await isMediaFile(path)).toBe(false);
});
