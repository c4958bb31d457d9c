import { execFileSync } from 'node:child_process';

const ffmpeg = (...args: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...args], { maxBuffer: 2 ** 28 });

/** A short film as an encoder of a page gives it: H.264 without a container. */
export function makeH264Stream(seconds: number): Uint8Array {
  const film = ['-f', 'lavfi', '-i', `testsrc=d=${seconds}:s=320x240:r=30`];
  return ffmpeg(...film, '-bf', '0', '-pix_fmt', 'yuv420p', '-f', 'h264', '-');
}

/** Second by second the tone of `makeRecording`. */
export const toneOfSecond = (second: number) => 400 + 400 * second;

/**
 * A recording with a tone of its own for each second, whose sound starts 50 ms after its picture as
 * it does in real ones.
 */
export function makeRecording(path: string, seconds: number) {
  const tone = 'sin(2*PI*(400+400*floor(t+0.05))*t)';
  ffmpeg(
    ...['-f', 'lavfi', '-i', `testsrc=d=${seconds}:s=160x120:r=10`, '-itsoffset', '0.05'],
    ...['-f', 'lavfi', '-i', `aevalsrc='${tone}':d=${seconds - 0.05}:s=48000`],
    ...['-c:v', 'libvpx', '-deadline', 'realtime', '-c:a', 'libopus', '-b:a', '128k', path],
  );
}

interface HeardTone {
  fromMs: number;
  hz: number;
}

const rate = 48_000;
const windowMs = 20;
const stepMs = 5;

/** Hertz, to the nearest tone of a recording; 0 for silence. */
function toneOf(samples: Float32Array): number {
  const loudness = Math.hypot(...samples) / Math.sqrt(samples.length);
  if (loudness < 0.05) return 0;
  let crossings = 0;
  for (let i = 1; i < samples.length; i++) if (samples[i - 1]! < 0 && samples[i]! >= 0) crossings++;
  return Math.round((crossings * 1000) / windowMs / 400) * 400;
}

/** What a player would play, one entry for each change that lasts. */
export function listen(path: string): { tones: HeardTone[]; endMs: number } {
  const sound = ['-map', '0:a', '-af', 'aresample=async=1:first_pts=0', '-ac', '1'];
  const bytes = ffmpeg('-i', path, ...sound, '-ar', `${rate}`, '-f', 'f32le', '-');
  const samples = new Float32Array(new Uint8Array(bytes).buffer);
  const heard: HeardTone[] = [];
  const inMs = rate / 1000;
  for (let ms = 0; (ms + windowMs) * inMs <= samples.length; ms += stepMs) {
    const hz = toneOf(samples.subarray(ms * inMs, (ms + windowMs) * inMs));
    heard.push({ fromMs: ms + windowMs / 2, hz });
  }
  const lasting = heard
    .slice(0, -4)
    .filter(({ hz }, i) => heard.slice(i, i + 5).every((next) => next.hz === hz));
  return {
    tones: lasting.filter(({ hz }, i) => lasting[i - 1]?.hz !== hz),
    endMs: samples.length / inMs,
  };
}
