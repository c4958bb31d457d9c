import {
  ALL_FORMATS,
  BlobSource,
  type EncodedPacket,
  EncodedPacketSink,
  Input,
  type InputTrack,
  IsobmffInputFormat,
  UrlSource,
} from 'mediabunny';
import type { Span } from '../../../projectPersistence/types';
import type {
  AudioTrackInfo,
  DemuxerAnswer,
  DemuxerCall,
  DemuxerCalls,
  MediaInfo,
  MediaPacket,
  ReadingRequest,
  VideoTrackInfo,
} from './demuxerMessages';

/** Enough to keep a decoder busy while the next packets come. */
const BATCH_PACKETS = 32;
const BATCH_BYTES = 1 << 20;
const MOST_RETRIES = 3;

let input: Input | null = null;
const readings = new Map<number, AsyncIterator<EncodedPacket>>();
let nextReading = 1;

/** A file that was recorded as a stream doesn't say how long it is. */
async function readDuration(media: Input | InputTrack): Promise<number> {
  return (await media.getDurationFromMetadata()) ?? (await media.computeDuration());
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
      startTime: await track.getFirstTimestamp(),
      duration: await readDuration(track),
    }
  );
}

async function open(source: string | Blob): Promise<MediaInfo> {
  input = new Input({
    formats: ALL_FORMATS,
    source:
      typeof source === 'string'
        ? new UrlSource(source, {
            getRetryDelay: (attempts) => (attempts < MOST_RETRIES ? 0.2 * 2 ** attempts : null),
          })
        : new BlobSource(source),
  });
  return {
    startTime: await input.getFirstTimestamp(),
    duration: await readDuration(input),
    video: await describeVideo(),
    audio: await describeAudio(),
  };
}

/** Pictures that are shown shortly before a key picture may follow it in the file. */
const REORDERED_MS = 500;

/**
 * The index of an MP4 file that was cut off lists more than there is. Other files only say when their
 * last track ends, and the picture of a still screen may end long before the sound.
 */
async function checkEnd(track: InputTrack, lastRead: EncodedPacket | null): Promise<void> {
  if (!((await track.input.getFormat()) instanceof IsobmffInputFormat)) return;
  const end = lastRead ? lastRead.timestamp + lastRead.duration : 0;
  const duration = (await track.getDurationFromMetadata()) ?? 0;
  if (duration - end > 1) {
    throw new Error(
      `The file is damaged: it breaks off at ${end.toFixed(1)} of ${duration.toFixed(1)} s`,
    );
  }
}

/** From the key packet before each span to the one after it: a decoder can't start in between. */
async function* readSpans(track: InputTrack, spans: readonly Span[]) {
  const sink = new EncodedPacketSink(track);
  let next = await sink.getFirstPacket();
  let lastRead: EncodedPacket | null = null;
  for (const { startMs, endMs } of spans) {
    const keyPacket: EncodedPacket | null = await sink.getKeyPacket(startMs / 1000);
    if (keyPacket && keyPacket.sequenceNumber > (lastRead?.sequenceNumber ?? -1)) next = keyPacket;
    if (!next) break;
    const packets = sink.packets(next);
    next = null;
    for await (const packet of packets) {
      if (packet.type === 'key' && packet.timestamp >= (endMs + REORDERED_MS) / 1000) {
        next = packet;
        break;
      }
      lastRead = packet;
      yield packet;
    }
  }
  if (!next) await checkEnd(track, lastRead);
}

const WHOLE_TRACK: Span = { startMs: Number.NEGATIVE_INFINITY, endMs: Number.POSITIVE_INFINITY };

async function startReading({ track: kind, spans }: ReadingRequest): Promise<number> {
  const track = await (kind === 'video'
    ? input!.getPrimaryVideoTrack()
    : input!.getPrimaryAudioTrack());
  if (!track) throw new Error(`The file has no ${kind}`);
  readings.set(nextReading, readSpans(track, spans ?? [WHOLE_TRACK]));
  return nextReading++;
}

async function readOn(reading: number): Promise<MediaPacket[]> {
  const packets: MediaPacket[] = [];
  let bytes = 0;
  while (packets.length < BATCH_PACKETS && bytes < BATCH_BYTES) {
    const next = await readings.get(reading)?.next();
    if (!next || next.done) break;
    const { type, microsecondTimestamp, microsecondDuration, data } = next.value;
    // A copy, because the packet is a view into the part of the file that is kept in memory.
    packets.push({
      type,
      timestamp: microsecondTimestamp,
      duration: microsecondDuration,
      data: data.slice(),
    });
    bytes += data.byteLength;
  }
  return packets;
}

const calls: {
  [Name in keyof DemuxerCalls]: (
    argument: Parameters<DemuxerCalls[Name]>[0],
  ) => Promise<ReturnType<DemuxerCalls[Name]>>;
} = {
  open,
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
      message: error instanceof Error ? error.message : String(error),
    };
  }
}

self.onmessage = async ({ data }: MessageEvent<DemuxerCall>) => {
  const message = await answer(data);
  const packets = data.name === 'readOn' && message.status === 'done' ? message.result : [];
  const buffers = (packets as MediaPacket[]).map((packet) => packet.data.buffer);
  self.postMessage(message, { transfer: buffers });
};
