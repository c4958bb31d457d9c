import { spawn } from 'node:child_process';

const rate = 48_000;
const beepMs = 100;
const pauseMs = 200;

/**
 * When beeps begin, in milliseconds after the first sample. Anything louder than the threshold is a
 * beep.
 */
export function findBeeps(samples: Float32Array, threshold = 0.05): number[] {
  const found: number[] = [];
  let lastLoud = Number.NEGATIVE_INFINITY;
  for (const [index, sample] of samples.entries()) {
    if (Math.abs(sample) < threshold) continue;
    if (index - lastLoud > (pauseMs * rate) / 1000) found.push((index * 1000) / rate);
    lastLoud = index;
  }
  return found;
}

/** Plays a beep every second, the first after `afterMs`, until the returned function is called. */
export function playBeeps(output: string, afterMs: number): () => void {
  const isOn = `between(mod(t*1000,1000),${afterMs},${afterMs + beepMs})`;
  const beeps = `aevalsrc='0.5*sin(2*PI*1000*t)*${isOn}':s=${rate}`;
  const player = spawn('ffmpeg', [
    ...['-v', 'error', '-re', '-f', 'lavfi', '-i', beeps],
    ...['-f', 'pulse', '-buffer_duration', '50', '-device', output, 'beeps'],
  ]);
  return () => void player.kill('SIGKILL');
}

/**
 * Listens to a device itself. The returned function tells when it beeped, by `Date.now()`: a piece of
 * its sound can come late, but never early.
 */
export function noteBeeps(source: string): () => number[] {
  const format = ['--format=float32le', `--rate=${rate}`, '--channels=1', '--latency-msec=10'];
  const recorder = spawn('parec', [`--device=${source}`, ...format]);
  const pieces: Buffer[] = [];
  let heardMs = 0;
  let startedAt = Number.POSITIVE_INFINITY;
  recorder.stdout.on('data', (piece: Buffer) => {
    pieces.push(piece);
    heardMs += (piece.length * 1000) / (4 * rate);
    startedAt = Math.min(startedAt, Date.now() - heardMs);
  });
  return () => {
    recorder.kill('SIGKILL');
    const sound = Buffer.concat(pieces);
    return findBeeps(new Float32Array(new Uint8Array(sound).buffer)).map((ms) => startedAt + ms);
  };
}
