import { execFileSync } from 'node:child_process';

/** A moving picture with a tone, for tests that open a recording in the editor. */
export function makeTake(path: string, seconds: number, ...more: string[]): void {
  const inputs = ['testsrc2=s=640x360:r=30', 'sine'].flatMap((input) => [
    '-f',
    'lavfi',
    '-i',
    input,
  ]);
  const options = ['-t', `${seconds}`, '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, ...options, ...more, path]);
}
