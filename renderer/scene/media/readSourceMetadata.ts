import type { VideoSourceMetadata } from '../../../bridge/records/videoMetadata';
import type { MediaInfo } from './demuxerMessages';

/** Encoders put some silence before the start, which is never played. */
const playedFrom = (startTime: number) => Math.max(0, startTime);

export function readSourceMetadata({
  startTime,
  duration,
  video,
  audio,
}: MediaInfo): VideoSourceMetadata {
  return {
    width: video?.width || 1920,
    height: video?.height || 1080,
    duration,
    mediaStartTime: playedFrom(startTime),
    streamStartTime: playedFrom(video?.startTime ?? startTime),
    // A still screen has no new pictures: the last one stays for as long as there is sound.
    ...(video && { streamDuration: Math.max(video.duration, audio?.duration ?? 0) }),
    frameRate: video?.averageFrameRate || 60,
    codec: video?.decoderConfig?.codec ?? 'unknown',
    hasAudio: audio !== null,
    ...(audio && {
      audioCodec: audio.decoderConfig?.codec,
      audioSampleRate: audio.sampleRate,
      audioChannels: audio.channels,
      audioStartTime: playedFrom(audio.startTime),
    }),
  };
}
