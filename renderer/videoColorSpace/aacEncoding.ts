/*
 * Describes the AAC sound of an export and tells whether the browser can encode it, or whether a
 * source's codec can be taken over without encoding.
 */
import { EXPORT_AUDIO_SAMPLE_RATE } from './SoundFile';

/** AAC-LC. */
export const EXPORT_AUDIO_CODEC = 'mp4a.40.2';
const EXPORT_AUDIO_BITRATE = 128_000;

export function createAacEncoderConfig(
  sampleRate = EXPORT_AUDIO_SAMPLE_RATE,
  numberOfChannels = 2,
): AudioEncoderConfig {
  return { codec: EXPORT_AUDIO_CODEC, sampleRate, numberOfChannels, bitrate: EXPORT_AUDIO_BITRATE };
}

/** Most browsers have no such encoder: then FFmpeg puts the sound into the video. */
export async function isAacEncodingSupported(
  sampleRate?: number,
  numberOfChannels?: number,
): Promise<boolean> {
  // Where AudioEncoder doesn't exist, naming it throws, and that counts as unsupported too.
  try {
    const config = createAacEncoderConfig(sampleRate, numberOfChannels);
    return (await AudioEncoder.isConfigSupported(config)).supported === true;
  } catch {
    return false;
  }
}

export function isPassthroughAudioCodec(codec: string | undefined): boolean {
  // "aac" has to be the whole name, in either case; a missing codec doesn't match.
  return /^(aac$|mp4a\.40\.2)/i.test(codec ?? '');
}
