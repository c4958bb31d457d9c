import { chmod, mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createFakeShell } from '../../shell/fake';
import { createFfmpegPrograms, nativeBinaryPath } from './nativePrograms';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

async function install(path: string) {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, '');
  await chmod(path, 0o755);
}

test('the shipped program wins over the one on the search path, and both over none', async () => {
  const folder = createFakeShell().app.getFolder('temp');
  // Windows, because its search ends with the path: this machine may have a program of its own.
  const shell = createFakeShell({ platform: 'win32', env: { PATH: `:${folder}` } });
  const { resolveFfmpegPath, resolveFfprobePath } = createFfmpegPrograms(shell);
  expect(resolveFfmpegPath).toThrow('FFmpeg binary is unavailable.');

  await install(join(folder, 'ffmpeg.exe'));
  expect(resolveFfmpegPath()).toBe(join(folder, 'ffmpeg.exe'));
  const shipped = nativeBinaryPath(shell, 'ffmpeg.exe');
  await install(shipped);
  expect(resolveFfmpegPath()).toBe(shipped);
  expect(resolveFfprobePath).toThrow('make ffprobe available on PATH');
});
