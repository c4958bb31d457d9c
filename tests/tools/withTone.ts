/*
 * Runs ffmpeg with an endless sine into a PulseAudio device until `work` settles, and ends it even
 * if that fails.
 */
import { spawn } from 'node:child_process';

/** Plays a tone while the work goes on. */
export async function withTone(output: string, hertz: number, work: () => Promise<unknown>) {
  const player = spawn('ffmpeg', [
    ...['-v', 'error', '-re', '-f', 'lavfi', '-i', `sine=${hertz}:sample_rate=48000`],
    ...['-f', 'pulse', '-buffer_duration', '50', '-device', output, 'tone'],
  ]);
  try {
    await work();
  } finally {
    player.kill('SIGKILL');
  }
}
