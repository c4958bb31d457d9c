import { chmod, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openSystemAudio } from './systemAudio';

test('without a sound output nothing is recorded in its place', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'sound-'));
  try {
    const calls = join(folder, 'calls');
    await writeFile(join(folder, 'pactl'), `#!/bin/sh\necho "$@" >> ${calls}\necho "(null)"\n`);
    await chmod(join(folder, 'pactl'), 0o755);
    const env = { PATH: `${folder}:${process.env.PATH}` };
    await expect(openSystemAudio(env)).rejects.toThrow('There is no sound output to record');
    expect(await readFile(calls, 'utf8')).toBe('get-default-sink\n');
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
});
