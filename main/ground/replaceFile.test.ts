import { promises } from 'node:fs';
import { chmod, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import {
  copyInPlace,
  copyToFreeName,
  produceInPlace,
  removePartialExports,
  writeInPlace,
} from './replaceFile';

test('a file may have the longest name that there is', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-names-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const name = `${'é'.repeat(125)}x.mp4`;
  await writeInPlace(join(folder, name), 'film');
  expect(await readdir(folder)).toEqual([name]);
  expect(await readFile(join(folder, name), 'utf8')).toBe('film');
});

test('the end of the program leaves the old file, and nothing of the new one beside it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-partial-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'film.mp4');
  await writeFile(path, 'old');
  let goOn = () => {};
  async function* writeSlowly() {
    yield 'half';
    await new Promise<void>((resolve) => (goOn = resolve));
  }
  const writing = writeInPlace(path, writeSlowly() as unknown as Uint8Array);
  await expect.poll(() => readdir(folder)).toHaveLength(2);
  await removePartialExports();
  goOn();
  await expect(writing).rejects.toThrow('ENOENT');
  expect(await readdir(folder)).toEqual(['film.mp4']);
  expect(await readFile(path, 'utf8')).toBe('old');
});

test('what is nearly written when the program ends is completed, such as settings', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-ending-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'settings.json');
  let ending: Promise<void> | undefined;
  await produceInPlace(path, () => {
    ending = removePartialExports();
    return sleep(30, 'new');
  });
  await ending;
  expect(await readFile(path, 'utf8')).toBe('new');
});

test('a file that came with a link in its place never changes what the link leads to', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-links-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const own = join(folder, 'own.txt');
  await writeFile(own, 'three years of work', { mode: 0o600 });
  await symlink(own, join(folder, 'film.json'));
  await writeInPlace(join(folder, 'film.json'), 'new');
  expect(await readFile(own, 'utf8')).toBe('three years of work');
  expect(await readFile(join(folder, 'film.json'), 'utf8')).toBe('new');
  await writeInPlace(own, 'four years of work');
  await copyInPlace(own, join(folder, 'copy.txt'));
  for (const path of [own, join(folder, 'copy.txt')])
    expect((await stat(path)).mode & 0o777, path).toBe(0o600);
});

test('a read-only file can be replaced, also by something that is written bit by bit', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-read-only-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'film.gif');
  await writeFile(path, 'old');
  await chmod(path, 0o440);
  await writeInPlace(path, 'new');
  expect((await stat(path)).mode & 0o777).toBe(0o640);
});

test('files are written to the network places of a desktop, which can do little', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-network-'));
  const { open } = promises;
  const refuse = async () => Promise.reject(new Error('ENOTSUP'));
  vi.spyOn(promises, 'copyFile').mockImplementation(refuse);
  vi.spyOn(promises, 'open').mockImplementation((path, flags, mode) =>
    String(flags).includes('+') ? refuse() : open(path, flags, mode),
  );
  syncBuiltinESMExports();
  onTestFinished(async () => {
    vi.restoreAllMocks();
    syncBuiltinESMExports();
    await rm(folder, { recursive: true });
  });
  const [film, copy] = [join(folder, 'film.gif'), join(folder, 'copy.gif')];
  await writeInPlace(film, 'pictures');
  await copyToFreeName(film, copy);
  await expect(copyToFreeName(film, copy)).rejects.toThrow('EEXIST');
  await copyInPlace(copy, film);
  for (const path of [film, copy]) expect(await readFile(path, 'utf8')).toBe('pictures');
});
