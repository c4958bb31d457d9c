import type { SoundBlock } from '../media/demuxerMessages';
import { parseLocalMediaServerUrl } from '../media/mediaReferences';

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
  startTime: number,
): Promise<AsyncIterable<SoundBlock> | null> {
  const samplesPerLevel = Math.max(1, Math.floor(SAMPLE_RATE / levelsPerSecond));
  const levels = await requestLevels(url, { samples: samplesPerLevel, from: startTime });
  return levels && toSoundBlocks(levels, startTime, SAMPLE_RATE / samplesPerLevel);
}

/** The same with two levels for each part of the sound: of its loudest sample, and of its mean power. */
export async function fetchMeans(
  url: string,
  partsPerSecond: number,
): Promise<AsyncIterable<Float32Array> | null> {
  return requestLevels(url, { samples: SAMPLE_RATE / partsPerSecond, means: 1 });
}

async function requestLevels(
  url: string,
  parameters: Record<string, number>,
): Promise<AsyncGenerator<Float32Array<ArrayBuffer>> | null> {
  const address = parseLocalMediaServerUrl(url);
  if (!address) return null;
  address.pathname = '/loudness';
  for (const [name, value] of Object.entries(parameters)) {
    address.searchParams.set(name, String(value));
  }
  const response = await fetch(address).catch(() => null);
  return response?.ok && response.body ? readLevels(response.body) : null;
}

async function* readLevels(
  body: ReadableStream<Uint8Array>,
): AsyncGenerator<Float32Array<ArrayBuffer>> {
  const reader = body.getReader();
  let rest = new Uint8Array();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      const bytes = new Uint8Array(rest.length + value.length);
      bytes.set(rest);
      bytes.set(value, rest.length);
      const levels = new Float32Array(bytes.buffer, 0, Math.floor(bytes.length / 4));
      rest = bytes.slice(levels.byteLength);
      yield levels;
    }
  } finally {
    // Whoever has heard enough ends the measuring, too.
    await reader.cancel();
  }
}

async function* toSoundBlocks(
  all: AsyncIterable<Float32Array<ArrayBuffer>>,
  startTime: number,
  sampleRate: number,
): AsyncGenerator<SoundBlock> {
  let count = 0;
  for await (const levels of all) {
    yield { timestamp: startTime + count / sampleRate, sampleRate, left: levels, right: levels };
    count += levels.length;
  }
}
