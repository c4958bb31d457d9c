import { mkdir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { prepareInterruptedSaves } from './interruptedSaves';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

let saves: Awaited<ReturnType<typeof prepareInterruptedSaves>>;
beforeAll(async () => {
  saves = await prepareInterruptedSaves();
});
afterAll(() => saves.clean());

test('a program killed while it saves leaves a whole project and its backup', async () => {
  expect((await saves.killSaves(8)).newest).toBeGreaterThan(7);
});

test('a save that runs out of room leaves the old project whole, and nothing half-written', async () => {
  const folder = join(saves.folder, 'full');
  await mkdir(folder);
  // The size limit stops a write half-way like a full disk, and needs no disk of its own.
  const shell = 'trap "" XFSZ; ulimit -f 90; exec "$0" "$1" "$2" 1';
  const { error, kept } = await saves.fillDisk(join(folder, 'film.quillary'), shell);
  expect(error).toBe('EFBIG');
  expect(kept).toBeGreaterThan(1);
  expect(await readdir(folder)).toEqual(['film.quillary', 'film.quillary.bak']);
});
