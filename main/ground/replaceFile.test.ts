import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeInPlace } from './replaceFile';

test('a file may have the longest name that there is', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-names-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const name = `${'é'.repeat(125)}x.mp4`;
  await writeInPlace(join(folder, name), 'film');
  expect(await readdir(folder)).toEqual([name]);
  expect(await readFile(join(folder, name), 'utf8')).toBe('film');
});
