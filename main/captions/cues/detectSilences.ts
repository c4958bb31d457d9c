/*
 * Has ffmpeg's `silencedetect` filter listen to a sound file and turns its log into silences in
 * milliseconds. The log arrives in the tool's error output, while the `null` format discards the
 * sound itself.
 */
import type { RunTool } from '../runTool';
import { inTimeOrder, type SilenceSpan } from './captionText';

/** Some systems write "1,5" for one and a half. */
const toMs = (seconds: string) => Math.round(Number(seconds.replace(',', '.')) * 1000);

export function parseSilenceLog(log: string): SilenceSpan[] {
  const silences: SilenceSpan[] = [];
  // Holds a start until its end is read: "silence_start: 3.5" and a later "silence_end: 5.25"
  // become 3500 to 5250.
  let pendingStart: number | null = null;
  for (const line of log.split(/\r?\n/)) {
    const [, start] = line.match(/silence_start:\s*(-?[\d.,]+)/) ?? [];
    const [, end] = line.match(/silence_end:\s*(-?[\d.,]+)/) ?? [];
    if (start) {
      // A start slightly before zero, such as -0.01, counts as 0.
      pendingStart = Math.max(0, toMs(start));
    } else if (end && pendingStart !== null) {
      const endMs = toMs(end);
      if (endMs > pendingStart) silences.push({ startMs: pendingStart, endMs });
      pendingStart = null;
    }
  }
  if (pendingStart !== null) {
    silences.push({ startMs: pendingStart, endMs: Number.POSITIVE_INFINITY });
  }
  return inTimeOrder(silences);
}

/** Half a second below -30 dB counts as silence. */
export async function detectSilences(
  runTool: RunTool,
  ffmpegPath: string,
  soundPath: string,
): Promise<SilenceSpan[]> {
  const { errors } = await runTool(
    ffmpegPath,
    [
      ...['-hide_banner', '-nostats', '-i', soundPath],
      ...['-af', 'silencedetect=noise=-30dB:d=0.5', '-f', 'null', '-'],
    ],
    { limitMs: 300_000 },
  );
  return parseSilenceLog(errors);
}
