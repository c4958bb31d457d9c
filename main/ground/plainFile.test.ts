import { execFileSync } from 'node:child_process';
import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { readPlainFile } from './plainFile';

test('pipes, devices, folders and endless files count as not there', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-plain-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = (name: string) => join(folder, name);
  execFileSync('mkfifo', [path('pipe')]);
  await symlink('/dev/zero', path('zero'));
  await writeFile(path('long'), 'longer');
  await writeFile(path('short'), 'short');
  await symlink('short', path('link'));
  for (const name of ['pipe', 'zero', 'long', '.', 'missing'])
    await expect(readPlainFile(path(name), { largest: 5 }), name).rejects.toThrow('ENOENT');
  expect(await readPlainFile(path('link'), { largest: 5 })).toBe('short');
});
