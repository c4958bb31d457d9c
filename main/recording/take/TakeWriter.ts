/*
 * Queues pictures and sounds apart, merges them by time and turns them into Matroska bytes that a
 * caller fetches piece by piece. Each added block runs the merge, which goes on only while the
 * order is certain. The first block to get through brings the file's header with it, so the
 * descriptions of both codecs must have come by then. After that, blocks go into clusters, and
 * their times are told from the cluster's start.
 */
import {
  matroskaElement as element,
  idBytes,
  matroskaIds as ids,
  joinBytes,
  KEY_FRAME_FLAG,
  numberBytes,
  sizeBytes,
  VIDEO_TRACK,
} from '../../../bridge/matroska';
import type { RecordedSound } from '../../../bridge/records/takeEncoder';
import type { EncodedPicture } from './FlvReader';

const AUDIO_TRACK = 2;
/** A size that is told only when the recording has ended. */
const OPEN_SIZE = Uint8Array.of(1, 255, 255, 255, 255, 255, 255, 255);
/** A cluster's blocks tell their time from its start with 16 bits. */
const LONGEST_CLUSTER_MS = 30_000;
/**
 * Per second. The codec delay and the pre-roll are told in nanoseconds, while blocks and clusters
 * count milliseconds.
 */
const NANOSECONDS = 1e9;

/** The take is in the colours of a screen, in the range of video. */
const COLOURS = element(
  ids.colour,
  element(ids.matrixCoefficients, Uint8Array.of(6)),
  element(ids.range, Uint8Array.of(1)),
  element(ids.transferCharacteristics, Uint8Array.of(13)),
  element(ids.primaries, Uint8Array.of(1)),
);

interface Block {
  track: number;
  timeMs: number;
  isKeyFrame: boolean;
  data: Uint8Array;
}

const text = (value: string) => new TextEncoder().encode(value);
const number = (id: number, value: number) => element(id, numberBytes(value, 8));

/**
 * The head holds the channel count in byte 9 and, in the two bytes from 10, little-endian, the
 * samples to skip at the start. With 312 of them the delay is 312 / 48,000 s, which is 6,500,000
 * ns.
 */
function describeSound(opusHead: Uint8Array): Uint8Array {
  const skippedSamples = new DataView(opusHead.buffer, opusHead.byteOffset).getUint16(10, true);
  const samplingFrequency = new Uint8Array(8);
  new DataView(samplingFrequency.buffer).setFloat64(0, 48_000);
  return element(
    ids.trackEntry,
    number(ids.trackNumber, AUDIO_TRACK),
    number(ids.trackUid, AUDIO_TRACK),
    number(ids.trackType, 2),
    element(ids.codecId, text('A_OPUS')),
    element(ids.codecPrivate, opusHead),
    number(ids.codecDelay, Math.round((skippedSamples / 48_000) * NANOSECONDS)),
    number(ids.seekPreRoll, 0.08 * NANOSECONDS),
    element(
      ids.audio,
      element(ids.samplingFrequency, samplingFrequency),
      number(ids.channels, opusHead[9]!),
    ),
  );
}

/**
 * Puts pictures in H.264 and sound in Opus into a Matroska file that can be played up to wherever it
 * breaks off. Its pieces follow each other in the file.
 */
export class TakeWriter {
  private readonly pictures: Block[] = [];
  private readonly sounds: Block[] = [];
  private pieces: Uint8Array[] = [];
  private decoder: Uint8Array | null = null;
  private opusHead: Uint8Array | null = null;
  private clusterMs: number | null = null;
  /**
   * Infinite until the end is known, so that no block is held back for its time before then.
   */
  private endMs = Number.POSITIVE_INFINITY;

  constructor(private readonly options: { width: number; height: number; hasSound: boolean }) {}

  addPicture(timeMs: number, { data, isKeyFrame, decoder }: EncodedPicture): void {
    // Only the first description is kept, as the header has room for one and is written once.
    this.decoder ??= decoder ?? null;
    this.pictures.push({ track: VIDEO_TRACK, timeMs, isKeyFrame, data });
    this.write(false);
  }

  addSound({ timeMs, data, head }: RecordedSound): void {
    this.opusHead ??= head ?? null;
    this.sounds.push({ track: AUDIO_TRACK, timeMs, isKeyFrame: true, data });
    this.write(false);
  }

  /** Nothing more comes, and the take ends here. */
  end(durationMs: number): void {
    this.endMs = durationMs;
    this.write(true);
  }

  /** What comes next in the file; empty when there is nothing new. */
  take(): Uint8Array<ArrayBuffer> {
    return joinBytes(...this.pieces.splice(0));
  }

  /** Players want pictures and sound in the order of their times. */
  private write(isEnd: boolean): void {
    // With sound, a picture waits until a sound is queued too, since an earlier one could still
    // come. With pictures at 0 and 33 and a sound at 20, the blocks at 0 and 20 are written, and
    // 33 waits for the next sound. At equal times the picture goes first. Only the heads of the
    // queues are compared, so each kind must arrive in order.
    for (;;) {
      const [picture] = this.pictures;
      const [sound] = this.sounds;
      const isWaiting = !picture || (!sound && this.options.hasSound);
      if ((isWaiting && !isEnd) || (!picture && !sound)) return;
      const isPictureNext = picture && (!sound || picture.timeMs <= sound.timeMs);
      const block = (isPictureNext ? this.pictures : this.sounds).shift()!;
      // A block at or after the end has left its queue by now and is dropped.
      if (block.timeMs < this.endMs) this.writeBlock(block);
    }
  }

  private writeBlock({ track, timeMs, isKeyFrame, data }: Block): void {
    const time = Math.round(timeMs);
    if (this.clusterMs === null) this.writeStart();
    const isVideoKey = track === VIDEO_TRACK && isKeyFrame;
    // The offset below is a signed 16-bit number and ends at 32,767. In a cluster from 12,000 a
    // block at 42,000 still fits, and one at 42,001 opens the next. Sounds are marked as key
    // frames too, but only those of the video begin a cluster.
    if (this.clusterMs === null || isVideoKey || time - this.clusterMs > LONGEST_CLUSTER_MS) {
      this.clusterMs = time;
      this.pieces.push(idBytes(ids.cluster), OPEN_SIZE, number(ids.timestamp, time));
    }
    const head = new DataView(new ArrayBuffer(4));
    // The high bit says that the track number takes a single byte, so track 2 becomes 0x82.
    head.setUint8(0, 0x80 + track);
    head.setInt16(1, time - this.clusterMs);
    head.setUint8(3, isKeyFrame ? KEY_FRAME_FLAG : 0);
    const size = sizeBytes(head.byteLength + data.length);
    this.pieces.push(idBytes(ids.simpleBlock), size, new Uint8Array(head.buffer), data);
  }

  private writeStart(): void {
    const { width, height } = this.options;
    const picture = element(
      ids.trackEntry,
      number(ids.trackNumber, VIDEO_TRACK),
      number(ids.trackUid, VIDEO_TRACK),
      number(ids.trackType, 1),
      element(ids.codecId, text('V_MPEG4/ISO/AVC')),
      ...(this.decoder ? [element(ids.codecPrivate, this.decoder)] : []),
      element(ids.video, number(ids.pixelWidth, width), number(ids.pixelHeight, height), COLOURS),
    );
    // A take that ends before any sound has brought its head gets no sound track.
    const sound = this.opusHead ? [describeSound(this.opusHead)] : [];
    this.pieces.push(
      element(
        ids.header,
        element(ids.docType, text('matroska')),
        number(ids.docTypeVersion, 4),
        number(ids.docTypeReadVersion, 2),
      ),
      idBytes(ids.segment),
      OPEN_SIZE,
      element(
        ids.info,
        number(ids.timestampScale, 1_000_000),
        element(ids.muxingApp, text('Quillary')),
        element(ids.writingApp, text('Quillary')),
      ),
      element(ids.tracks, picture, ...sound),
    );
  }
}
