import { inputArgs } from '../../ffmpeg/inputArgs';
import type { RunTool } from '../runTool';
import { inTimeOrder, type SilenceSpan } from './captionText';

/** Some systems write "1,5" for one and a half. */
const toMs = (seconds: string) => Math.round(Number(seconds.replace(',', '.')) * 1000);

/** "Duration: 00:02:01.44": where the sound ends. */
function readLengthMs(log: string): number {
  const [, hours, minutes, seconds] = log.match(/Duration: (\d+):(\d\d):([\d.]+)/) ?? [];
  return seconds
    ? toMs(seconds) + 60_000 * (Number(minutes) + 60 * Number(hours))
    : Number.POSITIVE_INFINITY;
}

export function parseSilenceLog(log: string): SilenceSpan[] {
  const silences: SilenceSpan[] = [];
  // Rounded to hundredths. What the model "hears" may lie behind the end.
  const lastMs = readLengthMs(log) - 10;
  let pendingStart: number | null = null;
  for (const line of log.split(/\r?\n/)) {
    const [, start] = line.match(/silence_start:\s*(-?[\d.,]+)/) ?? [];
    const [, end] = line.match(/silence_end:\s*(-?[\d.,]+)/) ?? [];
    if (start) {
      pendingStart = Math.max(0, toMs(start));
    } else if (end && pendingStart !== null) {
      const endMs = toMs(end);
      if (endMs > pendingStart) {
        const isLast = endMs >= lastMs;
        silences.push({
          startMs: pendingStart,
          endMs: isLast ? Number.POSITIVE_INFINITY : endMs,
        });
      }
      pendingStart = null;
    }
  }
  if (pendingStart !== null) {
    silences.push({ startMs: pendingStart, endMs: Number.POSITIVE_INFINITY });
  }
  return inTimeOrder(silences);
}

/** All levels are in dB; 0 is as loud as a file can be. */
const SILENCE_LEVEL = -30;
/** The pauses of a quiet voice are quieter, too. */
const BELOW_SPEECH = 22;
/** Whoever speaks over music wants to be understood. */
const MUSIC_BELOW_SPEECH = 10;
/** What stays below it is no voice but the noise of the microphone. */
const QUIETEST_SPEECH = -45;

/** `log` ends with the level that one sample in a thousand reaches. Clicks are rarer than that. */
function readLoudness(log: string): number | null {
  const [, depth] = [...log.matchAll(/histogram_(\d+)db/g)].at(-1) ?? [];
  const loudness = -Number(depth);
  return loudness > QUIETEST_SPEECH ? loudness : null;
}

interface Pauses {
  /** Half a second without speech counts as silence. */
  silences: SilenceSpan[];
  /** A second or more in which music or noise may be heard, and a voice only if it is a quiet one. */
  lulls: SilenceSpan[];
}

export async function detectPauses(
  runTool: RunTool,
  ffmpegPath: string,
  soundPath: string,
): Promise<Pauses> {
  const listen = async (filter: string) => {
    const input = ['-hide_banner', '-nostats', ...inputArgs(soundPath)];
    const args = [...input, '-af', filter, '-f', 'null', '-'];
    return (await runTool(ffmpegPath, args, { limitMs: 300_000 })).errors;
  };
  const find = async (level: number, seconds: number) =>
    parseSilenceLog(await listen(`silencedetect=noise=${level}dB:d=${seconds}`));
  const loudness = readLoudness(await listen('volumedetect'));
  if (loudness === null) return { silences: await find(SILENCE_LEVEL, 0.5), lulls: [] };
  return {
    silences: await find(Math.min(SILENCE_LEVEL, loudness - BELOW_SPEECH), 0.5),
    lulls: await find(loudness - MUSIC_BELOW_SPEECH, 1),
  };
}
