/*
 * Turns the text that FFmpeg prints about an input into the metadata of its first video and audio
 * streams. The `Duration:` line is read first, and without a length above zero nothing else is
 * tried. Then the stream lines give codecs, size and rate, while the lines below the video stream
 * give its rotation. Length and size are required; the other values have a fallback or are left
 * out.
 */
import type { VideoSourceMetadata } from '../../bridge/records/videoMetadata';

/**
 * `01:02:03.50` gives 3723.5; anything without three filled parts gives NaN, which fails the
 * caller's `duration > 0`.
 */
function readClock(text: string): number {
  const parts = text.split(':');
  if (parts.length !== 3 || parts.some((part) => part === '')) return Number.NaN;
  const [hours, minutes, seconds] = parts.map(Number);
  return hours! * 3600 + minutes! * 60 + seconds!;
}

function codecOf(line: string, kind: string): string {
  return line.match(new RegExp(`${kind}:\\s+([^,]*)`, 'i'))?.[1]?.trim() ?? '';
}

/**
 * Prefers `fps` to `tbr`; a missing or zero rate becomes 60.
 */
function frameRateOf(line: string): number {
  const rate = line.match(/,\s*([\d.]+)\s*fps\b/i) ?? line.match(/,\s*([\d.]+)\s*tbr\b/i);
  return Number(rate?.[1]) || 60;
}

/** The picture as it is seen: phones film lying down, and old cameras have wide pixels. */
function findShape(video: string, details: string, width: number, height: number) {
  // The container's word comes after the codec's, and counts.
  const [, wide = 1, high = 1] =
    [...video.matchAll(/\bSAR (\d+):(\d+)/g)].at(-1)?.map(Number) ?? [];
  const turned = Math.abs(Number(details.match(/rotation of (-?[\d.]+) degrees/)?.[1] ?? 0));
  // Pixels are stretched, not squeezed: 720 wide with SAR 64:45 becomes 1024, and 480 high with
  // 8:9 becomes 540.
  const seen = {
    width: wide > high && high > 0 ? Math.round((width * wide) / high) : width,
    height: high > wide && wide > 0 ? Math.round((height * high) / wide) : height,
  };
  // Rotation counts in quarter turns: 90 is one, so the sides swap; 180 is two, so they stay,
  // though the picture still needs reshaping.
  const isUpright = Math.round(turned / 90) % 2 === 0;
  return {
    width: isUpright ? seen.width : seen.height,
    height: isUpright ? seen.height : seen.width,
    ...((wide !== high || turned > 0) && { needsReshaping: true }),
  };
}

/** Of "yuv420p(tv, bt709/unknown/unknown, progressive)" the second word; nothing when it isn't told. */
function findColorMatrix(video: string): string | undefined {
  // `(tv, progressive)` leaves no note over, so the result is undefined.
  const notes = video.match(/\byuv\w*\(([^)]*)\)/)?.[1]?.split(/,\s*/) ?? [];
  const matrix = notes.map((note) => note.split('/')[0]!).find((note) => !NOT_COLORS.has(note));
  return matrix === 'unknown' ? undefined : matrix;
}

const NOT_COLORS = new Set(['tv', 'pc', 'progressive', 'top first', 'bottom first']);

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

  // Cut at the next stream, whose own rotation must not count for this one.
  const afterVideo = text.slice(text.indexOf(video) + video.length);
  const details = afterVideo.split(/^\s*Stream #/m)[0]!;
  const colorMatrix = findColorMatrix(video);
  // Without a start of its own, the stream takes the container's.
  const streamStart = video.match(/\bstart:?\s+(-?[\d.]+)/i)?.[1];
  const sampleRate = audio?.match(/,\s*(\d+)\s*Hz/i)?.[1];
  return {
    ...findShape(video, details, Number(width), Number(height)),
    ...(colorMatrix && { colorMatrix }),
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
