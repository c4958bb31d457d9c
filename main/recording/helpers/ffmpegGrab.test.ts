import { expect, test } from 'vitest';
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
  const displays = [primary, { ...right, scaleFactor: 2 }];
  const shell = createFakeShell({ platform, displays, env: { DISPLAY: ':7' } });
  const args = await buildFfmpegCaptureArgs(shell, source, '/film.mp4');
  expect(args[args.indexOf('-i') + 1]).toBe(input);
  if (platform === 'linux') expect(args[args.indexOf('-video_size') + 1]).toBe('1280x720');
});
