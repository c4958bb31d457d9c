import { execFileSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findBeeps } from './tools/beeps';
import { numberFramesFilter, readStrips } from './tools/binaryStrip';
import { crowdTogether } from './tools/crowded';
import { exportEdit } from './tools/exportEdit';
import { decodeSound } from './tools/measureSound';
import { listTree, readCommand } from './tools/processes';
import { eventually } from './tools/program';

test('each exported picture and sound is at its moment, also on a busy machine', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillary-export-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const rate = 24_000 / 1001;
  // The clock of this file begins late, as in a part of a stream, and its picture ends before its sound. The noise keeps x264 busy.
  execFileSync('ffmpeg', [
    ...['-v', 'error'],
    ...['-f', 'lavfi', '-i', `testsrc2=s=1280x720:r=${rate}:d=5`],
    ...['-f', 'lavfi', '-i', `color=s=100x8:r=${rate}:d=5`],
    ...['-f', 'lavfi', '-i', 'aevalsrc=0.5*sin(2*PI*1000*t)*lt(mod(t\\,1)\\,0.05):s=48000:d=6'],
    '-filter_complex',
    `[1]${numberFramesFilter()},scale=1280:80:flags=neighbor[strip];[0]noise=alls=30:allf=t[noise];[noise][strip]overlay,format=yuv420p`,
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '48', '-c:a', 'aac'],
    ...['-output_ts_offset', '1.4', join(folder, 'strips.mp4')],
  ]);
  const exported = exportEdit(folder, 'busy', {}, { recording: 'strips.mp4', FPS: '60' });
  // Not before, because where it finds only one processor, the program draws with one thread.
  await eventually('the encoder', () =>
    listTree(process.pid).some((pid) => readCommand(pid).includes('libx264')),
  );
  const rest = crowdTogether();
  const { report, output } = await exported.finally(rest);
  expect(report.success).toBe(true);

  const frames = readStrips(output, 'iw:ih/9:0:0');
  expect(frames.at(-1)!.timeMs / 1000).toBeCloseTo(6, 1);
  const last = Math.floor(5 * rate);
  const wrong = frames.filter(({ timeMs, number }) => {
    const shown = Math.min(last, Math.max(0, (timeMs / 1000) * rate));
    return number === null || Math.abs(number - shown) > 1;
  });
  expect(wrong).toEqual([]);

  const late = findBeeps(decodeSound(output)).map((ms, second) => ms - 1000 * second);
  expect(late.length).toBe(6);
  expect(Math.max(...late.map(Math.abs)), late.join()).toBeLessThan(15);
}, 300_000);
