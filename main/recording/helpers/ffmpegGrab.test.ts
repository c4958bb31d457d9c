/*
 * Covers the FFmpeg arguments in two ways: by reading the input chosen for each platform and kind
 * of source, and by running a real FFmpeg with the output half of the arguments. The second test
 * needs ffmpeg and ffprobe on the path.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { CaptureSource } from '../../../bridge/records/recording';
import { createFakeShell, fullHdDisplay } from '../../../shell/fake';
import { buildFfmpegCaptureArgs } from './ffmpegGrab';

const screen: CaptureSource = { id: 'screen:2:0', name: 'Right', display_id: '2' };
const right = { ...fullHdDisplay, id: 2, bounds: { x: 960, y: 0, width: 640, height: 360 } };
const primary = { ...fullHdDisplay, scaleFactor: 2 };

test.each([
  ['win32', screen, 'desktop'],
  ['win32', { id: 'window:42:0', name: 'Notes' }, 'hwnd=42'],
  ['win32', { id: 'window:0:0', name: ' Notes ' }, 'title=Notes'],
  ['darwin', screen, '1:none'],
  // In pixels, as X11 counts.
  ['linux', screen, ':7+1920,0'],
] as const)('on %s, FFmpeg grabs %j as %s', async (platform, source, input) => {
  // Both displays have a scale of 2, so the right one at 960,0 with 640x360 becomes 1920,0 with
  // 1280x720.
  const displays = [primary, { ...right, scaleFactor: 2 }];
  const shell = createFakeShell({ platform, displays, env: { DISPLAY: ':7' } });
  const args = await buildFfmpegCaptureArgs(shell, source, '/take.mp4');
  expect(args[args.indexOf('-i') + 1]).toBe(input);
  if (platform === 'linux') expect(args[args.indexOf('-video_size') + 1]).toBe('1280x720');
});

test('FFmpeg completes its take and ends when the program that started it was killed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillary-grab-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const take = join(folder, 'take.mp4');
  const args = await buildFfmpegCaptureArgs(createFakeShell(), screen, take);
  // Drops everything up to the input's value, so that a generated picture can stand in for the
  // screen while the outputs stay as they are.
  const afterInput = args.slice(args.indexOf('-i') + 2);
  // With -re the picture comes at its own speed, like a screen; without it FFmpeg would race ahead
  // through an endless source.
  const picture = ['-re', '-f', 'lavfi', '-i', 'testsrc2=size=64x36:rate=60'];
  const ffmpeg = spawn('ffmpeg', ['-y', ...picture, ...afterInput]);
  onTestFinished(() => void ffmpeg.kill('SIGKILL'));
  // An unread pipe would fill up and could block FFmpeg.
  ffmpeg.stderr.resume();
  // The first sign of life shows that FFmpeg is writing before its reader goes away.
  await once(ffmpeg.stdout, 'data');
  // Closes the reading end, as the system does when the program that reads it is killed.
  ffmpeg.stdout.destroy();
  // The sleep resolves to undefined, so an FFmpeg that is still running after 15 seconds fails the
  // test.
  expect(await Promise.race([once(ffmpeg, 'exit'), sleep(15_000)])).toBeDefined();
  // An MP4 that was cut off has no index and no readable duration, so a number here means the take
  // was completed.
  const duration = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', take];
  expect(Number(execFileSync('ffprobe', duration, { encoding: 'utf8' }))).toBeGreaterThan(0.5);
}, 30_000);
