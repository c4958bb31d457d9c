/*
 * Encodes blocks of stereo samples and passes the chunks to the muxer in order. The loop takes the
 * next block only when the encoder has room, which slows the source to the encoder's pace. Errors
 * of the encoder and the muxer meet in one variable, and the first of them is what the caller
 * gets.
 */
import { createAacEncoderConfig } from './aacEncoding';
import type { ExportMuxer } from './ExportMuxer';
import type { Stereo } from './SoundFile';

/** Blocks of a second that may wait in the encoder. */
const MOST_WAITING = 4;

function toAudioData([left, right]: Stereo, sampleRate: number, start: number): AudioData {
  // Planar data: the whole left channel, then the whole right one.
  const data = new Float32Array(2 * left.length);
  data.set(left);
  data.set(right, left.length);
  return new AudioData({
    data,
    format: 'f32-planar',
    sampleRate,
    numberOfChannels: 2,
    numberOfFrames: left.length,
    timestamp: Math.round((start * 1e6) / sampleRate),
  });
}

/** Encodes a sound and puts it into the video's file. */
export async function encodeSound(
  blocks: AsyncIterable<Stereo>,
  muxer: Pick<ExportMuxer, 'addAudioChunk'>,
  config = createAacEncoderConfig(),
): Promise<void> {
  let failure: unknown = null;
  let muxing = Promise.resolve();
  const encoder = new AudioEncoder({
    output(chunk, metadata) {
      // Chained, since the callback can't wait: each chunk is added after the one before.
      muxing = muxing.then(() => muxer.addAudioChunk(chunk, metadata));
      // Notes the failure for the loop; `muxing` itself stays rejected, so the await at the end
      // throws as well.
      muxing.catch((error: unknown) => {
        failure ??= error;
      });
    },
    error(error) {
      failure ??= new Error(`Audio encode error: ${error.message}`, { cause: error });
    },
  });
  try {
    encoder.configure(config);
    let start = 0;
    for await (const block of blocks) {
      while (encoder.encodeQueueSize >= MOST_WAITING && !failure) {
        await new Promise((resolve) =>
          encoder.addEventListener('dequeue', resolve, { once: true }),
        );
      }
      if (failure) throw failure;
      const data = toAudioData(block, config.sampleRate, start);
      encoder.encode(data);
      data.close();
      // Counts samples of one channel. Timestamps come from this sum, so their rounding doesn't
      // add up: 72,000 at 48,000 Hz is 1,500,000 µs.
      start += block[0].length;
    }
    // Flushing brings out the last chunks, which still lengthen `muxing`; so it has to come first.
    await encoder.flush();
    await muxing;
  } catch (error) {
    throw failure ?? error;
  } finally {
    // After an error the encoder is closed already, and closing it again would throw.
    if (encoder.state !== 'closed') encoder.close();
  }
}
