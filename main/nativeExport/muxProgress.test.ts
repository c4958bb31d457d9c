/*
 * Checks how FFmpeg's progress reaches a listener, first with a written report fed straight to the
 * parser, then with a real mux. The second test needs an ffmpeg program on the path.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { createManagedExportTemps } from './managedExportTemps';
import { createAudioMuxer } from './muxExportAudio';
import { createMuxProgressParser, type MuxProgress } from './muxProgress';

// Real programs take their time on a busy machine.
vi.setConfig({ testTimeout: 60_000, hookTimeout: 60_000 });

// With a total of 10 seconds, 5.01 is a step of 0.001 and too small to tell, N/A is no number and
// 6 would go backwards. At 10.02 the ratio stops at 1, while the seconds stay as reported.
test('progress comes in steps that can be seen, whatever the pieces of the report', () => {
  const reported: MuxProgress[] = [];
  const parse = createMuxProgressParser(10, (progress) => reported.push(progress));
  const report = `frame=150
out_time_us=5000000
out_time_ms=5000000
out_time=00:00:05.000000
progress=continue
out_time_us=5010000
out_time=00:00:07.5
out_time_us=N/A
out_time_us=6000000
out_time_us=10020000
progress=end
`;
  // Pieces of seven characters cut through keys and numbers. The s flag lets the dot match line
  // breaks, which would otherwise be lost.
  for (const piece of report.match(/.{1,7}/gs)!) parse(piece);
  expect(reported).toEqual([
    { ratio: 0.5, processedSec: 5, totalSec: 10 },
    { ratio: 0.75, processedSec: 7.5, totalSec: 10 },
    { ratio: 1, processedSec: 10.02, totalSec: 10 },
  ]);
});

test('a film that gets its sound tells how far it is, up to the end', async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  const context = createTestContext();
  const film = join(context.directories.temp, 'film.mp4');
  const inputs = ['-f', 'lavfi', '-i', 'testsrc=d=3:s=64x64', '-f', 'lavfi', '-i', 'sine=d=3'];
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, film]);
  const programs = { resolveFfmpegPath: () => 'ffmpeg' };
  const { muxExportAudio } = createAudioMuxer(context, programs, createManagedExportTemps());
  const reported: MuxProgress[] = [];
  await muxExportAudio(
    film,
    { audioMode: 'copy-source', audioSourcePath: film, outputDurationSec: 3 },
    { onProgress: (progress) => reported.push(progress) },
  );
  // The muxer's closing call alone would make one report, so a second shows that FFmpeg's own
  // progress got through.
  expect(reported.length).toBeGreaterThan(1);
  expect(reported.at(-1)).toEqual({ ratio: 1, processedSec: 3, totalSec: 3 });
});
