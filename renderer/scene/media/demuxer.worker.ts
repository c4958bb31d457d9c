import {
  ALL_FORMATS,
  type AudioSample,
  AudioSampleSink,
  BlobSource,
  type EncodedPacket,
  EncodedPacketSink,
  Input,
  type InputTrack,
  IsobmffInputFormat,
  type Source,
  UrlSource,
} from 'mediabunny';
import { errorMessage } from '../../../bridge/errorMessage';
import { describeExportFailure } from '../../../bridge/exportFailures';
import { breaksOff } from './breaksOff';
import type {
  AudioTrackInfo,
  DemuxerAnswer,
  DemuxerCall,
  DemuxerCalls,
  MediaInfo,
  MediaPacket,
  ReadingRequest,
  SoundBlock,
  SoundRequest,
  VideoTrackInfo,
} from './demuxerMessages';
import { resolveLocalMediaPath } from './mediaReferences';
import { createMissingMediaError } from './missingMedia';
import { openServedFile } from './ServedFile';

/** Enough to keep a decoder busy while the next ones come. */
const BATCH_ITEMS = 32;
const BATCH_BYTES = 1 << 20;

let input: Input | null = null;
/** Null for a file that lies in memory. */
let url: string | null = null;
const readings = new Map<number, AsyncIterator<MediaPacket | SoundBlock>>();
let nextReading = 1;

const isMp4 = async () => (await input!.getFormat()) instanceof IsobmffInputFormat;

/**
 * A file that was recorded as a stream doesn't say how long it is. Browsers note in an MP4 file how long
 * it was when they began to write it.
 */
async function readDuration(media: Input | InputTrack): Promise<number> {
  const noted = await media.getDurationFromMetadata();
  if (noted !== null && !(await isMp4())) return noted;
  return Math.max(noted ?? 0, await media.computeDuration());
}

async function describeVideo(): Promise<VideoTrackInfo | null> {
  const track = await input!.getPrimaryVideoTrack();
  if (!track) return null;
  const { averagePacketRate } = await track.computePacketStats(120);
  return {
    decoderConfig: await track.getDecoderConfig(),
    startTime: await track.getFirstTimestamp(),
    duration: await readDuration(track),
    width: await track.getDisplayWidth(),
    height: await track.getDisplayHeight(),
    rotation: await track.getRotation(),
    averageFrameRate: averagePacketRate,
  };
}

async function describeAudio(): Promise<AudioTrackInfo | null> {
  const track = await input!.getPrimaryAudioTrack();
  return (
    track && {
      decoderConfig: await track.getDecoderConfig(),
      canDecode: await track.canDecode(),
      startTime: await track.getFirstTimestamp(),
      duration: await readDuration(track),
      sampleRate: await track.getSampleRate(),
      channels: await track.getNumberOfChannels(),
    }
  );
}

/** Fails for a file of an unknown format. */
async function canRead(media: Input): Promise<boolean> {
  try {
    await media.getFormat();
    return true;
  } catch (error) {
    // Browsers report every request that got no answer with this type of error.
    if (error instanceof TypeError && error.message.includes('fetch')) return false;
    throw error;
  }
}

function openSource(source: string | Blob): Source {
  if (typeof source !== 'string') return new BlobSource(source);
  if (resolveLocalMediaPath(source) !== null) return openServedFile(source);
  // The program's own server gives the same answer again, so there is no point in retrying.
  return new UrlSource(source, { getRetryDelay: () => null });
}

async function open(source: string | Blob): Promise<MediaInfo> {
  url = typeof source === 'string' ? source : null;
  input = new Input({ formats: ALL_FORMATS, source: openSource(source) });
  if (!(await canRead(input))) {
    throw createMissingMediaError();
  }
  return {
    startTime: await input.getFirstTimestamp(),
    duration: await readDuration(input),
    video: await describeVideo(),
    audio: await describeAudio(),
  };
}

/** Pictures that are shown shortly before a key picture may follow it in the file. */
const REORDERED_MS = 500;

/** Where a file ends that is shorter than it says; null when it is whole. */
async function findBreak(lastRead: EncodedPacket | null): Promise<number | null> {
  // The index of an MP4 file that was cut off lists more than there is.
  if (await isMp4()) return lastRead ? lastRead.timestamp + lastRead.duration : 0;
  // In other files, the picture of a still screen may end long before the sound.
  return url !== null && (await breaksOff(url)) ? input!.computeDuration() : null;
}

/** What was cut out of the film, from `neededMs` on, may be missing. */
async function checkEnd(
  track: InputTrack,
  lastRead: EncodedPacket | null,
  neededMs: number,
): Promise<void> {
  const end = await findBreak(lastRead);
  if (end === null) return;
  const duration = (await track.getDurationFromMetadata()) ?? 0;
  if (Math.min(duration, neededMs / 1000) - end > 1) {
    const values = { position: end.toFixed(1), length: duration.toFixed(1) };
    throw new Error(describeExportFailure('damagedMedia', values));
  }
}

/** From the key packet before each span to the one after it: a decoder can't start in between. */
async function* readSpans(
  track: InputTrack,
  { spans, isTimesOnly, needsCleanStart }: ReadingRequest,
) {
  const options = { metadataOnly: isTimesOnly };
  const sink = new EncodedPacketSink(track);
  let next = await sink.getFirstPacket(options);
  let lastRead: EncodedPacket | null = null;
  for (const { startMs, endMs } of spans) {
    const keyPacket: EncodedPacket | null = await sink.getKeyPacket(startMs / 1000, {
      ...options,
      verifyKeyPackets: needsCleanStart,
    });
    const isGap = keyPacket && keyPacket.sequenceNumber > (lastRead?.sequenceNumber ?? -1);
    if (isGap) next = keyPacket;
    if (!next) break;
    const packets = sink.packets(next, undefined, options);
    next = null;
    for await (const packet of packets) {
      if (packet.type === 'key' && packet.timestamp >= (endMs + REORDERED_MS) / 1000) {
        next = packet;
        break;
      }
      lastRead = packet;
      const isAfterGap = isGap === true && packet.sequenceNumber === keyPacket.sequenceNumber;
      yield { packet, isAfterGap };
    }
  }
  if (!next) await checkEnd(track, lastRead, Math.max(...spans.map(({ endMs }) => endMs)));
}

async function* readPackets(request: ReadingRequest) {
  const track = await input!.getPrimaryVideoTrack();
  if (!track) throw new Error('The file has no video');
  for await (const { packet, isAfterGap } of readSpans(track, request)) {
    yield {
      isAfterGap,
      type: packet.type,
      timestamp: packet.microsecondTimestamp,
      duration: packet.microsecondDuration,
      // A copy, because the packet is a view into the part of the file that is kept in memory.
      data: request.isTimesOnly ? new Uint8Array() : packet.data.slice(),
    };
  }
}

/** Where the channels of surround sound go: in the middle, below, and behind on the left and right. */
const QUIETER = Math.SQRT1_2;
const LEFT_PARTS = [1, 0, QUIETER, 0, QUIETER, 0];
const RIGHT_PARTS = [0, 1, QUIETER, 0, 0, QUIETER];

function toSoundBlock(sample: AudioSample): SoundBlock {
  const channels = Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
    const samples = new Float32Array(sample.numberOfFrames);
    sample.copyTo(samples, { planeIndex, format: 'f32-planar' });
    return samples;
  });
  const mix = (parts: readonly number[]) =>
    channels[0]!.map((_, i) =>
      channels.reduce((sum, samples, channel) => sum + samples[i]! * (parts[channel] ?? 0), 0),
    );
  const isSurround = channels.length > 2;
  return {
    timestamp: sample.timestamp,
    sampleRate: sample.sampleRate,
    left: isSurround ? mix(LEFT_PARTS) : channels[0]!,
    right: isSurround ? mix(RIGHT_PARTS) : channels.at(-1)!,
  };
}

async function* readSound({ startTime }: SoundRequest) {
  const track = await input!.getPrimaryAudioTrack();
  if (!track) throw new Error('The file has no sound');
  if (!(await track.canDecode())) throw new Error('The format of the sound is unknown');
  for await (const sample of new AudioSampleSink(track).samples(startTime)) {
    try {
      yield toSoundBlock(sample);
    } finally {
      sample.close();
    }
  }
}

async function startReading(request: ReadingRequest | SoundRequest): Promise<number> {
  readings.set(nextReading, request.track === 'sound' ? readSound(request) : readPackets(request));
  return nextReading++;
}

const buffersOf = (item: MediaPacket | SoundBlock): ArrayBuffer[] =>
  'data' in item ? [item.data.buffer] : [...new Set([item.left.buffer, item.right.buffer])];

async function readOn(reading: number): Promise<(MediaPacket | SoundBlock)[]> {
  const items: (MediaPacket | SoundBlock)[] = [];
  let bytes = 0;
  while (items.length < BATCH_ITEMS && bytes < BATCH_BYTES) {
    const next = await readings.get(reading)?.next();
    if (!next || next.done) break;
    items.push(next.value);
    for (const { byteLength } of buffersOf(next.value)) bytes += byteLength;
  }
  return items;
}

/** In seconds. What a file says of its length may include sound that goes on. */
async function findPictureEnd(): Promise<number> {
  const track = await input!.getPrimaryVideoTrack();
  return track ? track.computeDuration() : 0;
}

const calls: {
  [Name in keyof DemuxerCalls]: (
    argument: Parameters<DemuxerCalls[Name]>[0],
  ) => Promise<ReturnType<DemuxerCalls[Name]>>;
} = {
  open,
  findPictureEnd,
  startReading,
  readOn,
  async stopReading(reading) {
    await readings.get(reading)?.return?.();
    readings.delete(reading);
  },
};

async function answer({ id, name, argument }: DemuxerCall): Promise<DemuxerAnswer> {
  try {
    const call = calls[name] as (argument: unknown) => Promise<unknown>;
    return { id, status: 'done', result: await call(argument) };
  } catch (error) {
    return {
      id,
      status: 'failed',
      message: errorMessage(error),
    };
  }
}

/** Answers calls on a port, from the page or from another worker. */
function serve(port: Pick<MessagePort, 'onmessage' | 'postMessage'>): void {
  port.onmessage = async ({ data }: MessageEvent<DemuxerCall | MessagePort>) => {
    if (data instanceof MessagePort) {
      serve(data);
      return;
    }
    const message = await answer(data);
    const items = data.name === 'readOn' && message.status === 'done' ? message.result : [];
    const transfer = (items as (MediaPacket | SoundBlock)[]).flatMap(buffersOf);
    port.postMessage(message, { transfer });
  };
}

serve(self as unknown as MessagePort);
