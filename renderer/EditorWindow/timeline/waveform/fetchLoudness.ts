import type { SoundBlock } from '../../../scene/media/demuxerMessages';
import { parseLocalMediaServerUrl } from '../../../scene/media/mediaReferences';

/** What the main process counts in, whatever the file has. */
const SAMPLE_RATE = 48_000;

/**
 * Asks the main process how loud a local file is: it needs seconds for hours of sound. The levels come
 * as if they were sound with few samples, at least as many a second as asked for. Null where it can't
 * tell, and the sound has to be decoded here.
 */
export async function fetchLoudness(
  url: string,
  levelsPerSecond: number,
): Promise<AsyncIterable<SoundBlock> | null> {
  const address = parseLocalMediaServerUrl(url);
  if (!address) return null;
  const samplesPerLevel = Math.max(1, Math.floor(SAMPLE_RATE / levelsPerSecond));
  address.pathname = '/loudness';
  address.searchParams.set('samples', String(samplesPerLevel));
  const response = await fetch(address).catch(() => null);
  return response?.ok && response.body
    ? readLevels(response.body, SAMPLE_RATE / samplesPerLevel)
    : null;
}

async function* readLevels(
  body: ReadableStream<Uint8Array>,
  sampleRate: number,
): AsyncGenerator<SoundBlock> {
  const reader = body.getReader();
  let count = 0;
  let rest = new Uint8Array();
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return;
    const bytes = new Uint8Array(rest.length + value.length);
    bytes.set(rest);
    bytes.set(value, rest.length);
    const levels = new Float32Array(bytes.buffer, 0, Math.floor(bytes.length / 4));
    rest = bytes.slice(levels.byteLength);
    yield { timestamp: count / sampleRate, sampleRate, left: levels, right: levels };
    count += levels.length;
  }
}
