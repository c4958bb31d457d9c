import type { VideoSourceMetadata } from '../../bridge/records/videoMetadata';

function readClock(text: string): number {
  const parts = text.split(':');
  if (parts.length !== 3 || parts.some((part) => part === '')) return Number.NaN;
  const [hours, minutes, seconds] = parts.map(Number);
  return hours! * 3600 + minutes! * 60 + seconds!;
}

function codecOf(line: string, kind: string): string {
  return line.match(new RegExp(`${kind}:\\s+([^,]*)`, 'i'))?.[1]?.trim() ?? '';
}

function frameRateOf(line: string): number {
  const rate = line.match(/,\s*([\d.]+)\s*fps\b/i) ?? line.match(/,\s*([\d.]+)\s*tbr\b/i);
  return Number(rate?.[1]) || 60;
}

/** Reads what FFmpeg prints about its input; `null` when that isn't a video of a known length. */
export function parseFfmpegBanner(text: string): VideoSourceMetadata | null {
  const container = text.match(/^\s*Duration:\s*([\d:.]+),\s*start:\s*(-?[\d.]+)/im);
  const duration = readClock(container?.[1] ?? '');
  if (!(duration > 0)) return null;
  const start = Number(container?.[2]);
  const mediaStartTime = Number.isFinite(start) ? start : 0;

  // A title may hold the words too; only these lines name streams.
  const streams = text.split(/\r?\n/).filter((line) => /^\s*Stream #/i.test(line));
  const video = streams.find((line) => /\bVideo:/i.test(line));
  const audio = streams.find((line) => /\bAudio:/i.test(line));
  const [, width, height] = video?.match(/,\s*(\d{2,5})x(\d{2,5})(?=[,\s]|$)/) ?? [];
  if (!video || !Number(width) || !Number(height)) return null;

  const streamStart = video.match(/\bstart:?\s+(-?[\d.]+)/i)?.[1];
  const sampleRate = audio?.match(/,\s*(\d+)\s*Hz/i)?.[1];
  return {
    width: Number(width),
    height: Number(height),
    duration,
    mediaStartTime,
    streamStartTime: streamStart === undefined ? mediaStartTime : Number(streamStart),
    streamDuration: duration,
    frameRate: frameRateOf(video),
    codec: codecOf(video, 'Video') || 'unknown',
    hasAudio: audio !== undefined,
    ...(audio !== undefined && { audioCodec: codecOf(audio, 'Audio') }),
    ...(sampleRate !== undefined && { audioSampleRate: Number(sampleRate) }),
  };
}
