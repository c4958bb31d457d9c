/*
 * Makes real films whose clock starts at 1.4 and 600 seconds, and follows each through
 * `beginAtFirstPicture` until quitting deletes the copy. `readStarts` measures picture and sound
 * separately, because shifting one without the other would leave them out of step.
 */
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createTestContext } from '../testContext';

const run = (program: string, ...args: string[]) =>
  execFileSync(program, ['-v', 'error', ...args], { encoding: 'utf8' });

/** When the first picture is shown, and when it beeps first. */
function readStarts(film: string) {
  // `%+#1` stops after one packet, so a single time is printed.
  const time = ['-show_entries', 'frame=pts_time', '-read_intervals', '%+#1', '-of', 'csv=p=0'];
  const picture = run('ffprobe', '-select_streams', 'v:0', ...time, film);
  // `first_pts=0` fills a gap before the first sound with silence, so `silence_end` counts from
  // zero; `file=-` sends it to stdout, where `run` collects it.
  const filters = 'aresample=async=1:first_pts=0,silencedetect=n=0.1:d=0.1,ametadata=print:file=-';
  const silences = run('ffmpeg', '-i', film, '-map', '0:a:0', '-af', filters, '-f', 'null', '-');
  return {
    picture: Number.parseFloat(picture),
    beep: Number(/silence_end=([\d.]+)/.exec(silences)?.[1]),
  };
}

test.each([
  ['part.mp4', 1.4, ['libx264', '-c:a', 'aac']],
  ['part.webm', 600, ['libvpx', '-deadline', 'realtime', '-c:a', 'libopus', '-live', '1']],
])(
  'the clock of a film that is part of a stream begins anew: %s',
  async (name, startSec, codecs) => {
    const { lateFilms, directories, shell } = createTestContext();
    const film = join(directories.userData, name);
    // Silent for one second, then about 1000 Hz (6283 is 2π × 1000), hence the beep expected at 1.
    const tone = 'aevalsrc=0.5*sin(6283*t)*gte(t\\,1):s=48000:d=2';
    run(
      'ffmpeg',
      ...['-f', 'lavfi', '-i', 'testsrc=s=64x64:r=30:d=2', '-f', 'lavfi', '-i', tone],
      ...['-pix_fmt', 'yuv420p', '-output_ts_offset', `${startSec}`, '-c:v', ...codecs, film],
    );
    // Asked twice at once, so that the second call must share the first one's copy.
    const [copy, again] = await Promise.all([1, 2].map(() => lateFilms.beginAtFirstPicture(film)));
    expect(again).toBe(copy);
    const { picture, beep } = readStarts(copy!);
    expect(picture).toBe(0);
    expect(Math.abs(beep - 1)).toBeLessThan(0.015);
    // What begins at 0 stays as it is.
    expect(await lateFilms.beginAtFirstPicture(copy!)).toBe(copy);

    shell.app.quit();
    await shell.app.cleanup;
    expect(existsSync(copy!)).toBe(false);
  },
);
