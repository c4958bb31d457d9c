import {
  matroskaElement as element,
  matroskaIds as ids,
  KEY_FRAME_FLAG,
  LONG_SIZE,
  type MatroskaElement,
  numberBytes,
  readMatroskaElement,
  readMatroskaElements,
  readMatroskaNumber as readNumber,
  sizeBytes,
  VIDEO_TRACK,
} from '../../bridge/matroska';

/**
 * A recorder writes WebM as a stream: without a length, and without a list of places to jump to.
 * This reads along, leaves room at the start of the file, and at the end fills both in.
 */
export interface WebmIndex {
  /** Takes the recorder's next bytes; answers what comes next in the file. */
  add(bytes: Uint8Array): Uint8Array;
  /** Without a duration it ends with its last picture or sound. The list of places can be left out. */
  finish(durationMs?: number, options?: { isSeekable: boolean }): WebmEnding;
}

export interface WebmEnding {
  /** Null for what is no WebM. */
  durationMs: number | null;
  /** What lies behind it was cut off in the middle. */
  fileLength: number;
  /** Only the last one lengthens the file. */
  writes: { position: number; data: Uint8Array }[];
}

const roomLength = 512;

/** The length that an earlier ending has written, beside everything else. */
function separateDuration(info: Uint8Array): { rest: Uint8Array; durationMs: number | null } {
  let at = 0;
  for (const { id, start, end } of readMatroskaElements(info)) {
    if (id === ids.duration && end - start === 8) {
      const rest = Buffer.concat([info.subarray(0, at), info.subarray(end)]);
      return { rest, durationMs: Buffer.from(info.subarray(start, end)).readDoubleBE() };
    }
    at = end;
  }
  return { rest: info, durationMs: null };
}

function findVideoTrack(tracks: Uint8Array): number | null {
  for (const track of readMatroskaElements(tracks)) {
    const fields = [...readMatroskaElements(tracks, track)];
    const numberOf = (id: number) => {
      const field = fields.find((one) => one.id === id);
      return field ? readNumber(tracks.subarray(field.start, field.end)) : 0;
    };
    if (numberOf(ids.trackType) === VIDEO_TRACK) return numberOf(ids.trackNumber);
  }
  return null;
}

/** Nothing, of exactly this many bytes. */
function gap(length: number): Uint8Array {
  const headerLength = 1 + LONG_SIZE;
  return element(ids.void, new Uint8Array(length - headerLength));
}

function durationOf(ms: number): Uint8Array {
  const value = Buffer.alloc(8);
  value.writeDoubleBE(ms);
  return element(ids.duration, value);
}

interface Place {
  position: number;
  length: number;
  content: Uint8Array;
}

/** `hasRoom` when the bytes come from a file that has been through here before. */
export function createWebmIndex({ hasRoom = false } = {}): WebmIndex {
  /** The start of an element whose rest is still to come, and where it is in the file. */
  let unread: Uint8Array = new Uint8Array();
  let position = 0;
  let toSkip = 0;
  let completeLength = 0;

  let segmentStart = 0;
  const places: { info?: Place; tracks?: Place } = {};
  let videoTrack: number | null = null;
  let cluster = { position: 0, timeMs: 0, hasCue: false };
  const clusters: { position: number; isOpen: boolean }[] = [];
  let lastTimeMs = 0;
  const cues: { timeMs: number; clusterPosition: number }[] = [];

  /** How much of an element has to be there before it can be read. */
  function neededLength({ id, start, end }: MatroskaElement): number {
    if (id === ids.info || id === ids.tracks || id === ids.timestamp) return end - start;
    return id === ids.simpleBlock ? 4 : 0;
  }

  function readBlock(start: Uint8Array) {
    const [track = 0, high = 0, low = 0, flags = 0] = start;
    const timeMs = cluster.timeMs + (((high << 24) >> 16) | low);
    lastTimeMs = Math.max(lastTimeMs, timeMs);
    const isVideo = track - 0x80 === videoTrack;
    if (!isVideo || !(flags & KEY_FRAME_FLAG) || cluster.hasCue) return;
    cluster.hasCue = true;
    cues.push({ timeMs, clusterPosition: cluster.position - segmentStart });
  }

  function read({ id, start, end }: MatroskaElement, at: number, content: Uint8Array) {
    const place = {
      position: position + at,
      length: start - at + content.length,
      content: Buffer.from(content),
    };
    if (id === ids.segment) segmentStart = position + start;
    else if (id === ids.info) places.info = place;
    else if (id === ids.tracks) {
      places.tracks = place;
      videoTrack = findVideoTrack(content);
    } else if (id === ids.cluster) {
      cluster = { position: place.position, timeMs: 0, hasCue: false };
      clusters.push({ position: place.position, isOpen: end === Number.POSITIVE_INFINITY });
    } else if (id === ids.timestamp) cluster.timeMs = readNumber(content);
    else if (id === ids.simpleBlock) readBlock(content);
  }

  function writeStart(infoContent: Uint8Array, durationMs: number): Buffer {
    const seek = (id: number, at: number) =>
      element(
        ids.seek,
        element(ids.seekId, numberBytes(id, 4)),
        element(ids.seekPosition, numberBytes(at - segmentStart, 8)),
      );
    const targets = [
      ...(places.tracks ? [seek(ids.tracks, places.tracks.position)] : []),
      ...(cues.length > 0 ? [seek(ids.cues, completeLength)] : []),
    ];
    const start = Buffer.concat([
      element(ids.seekHead, ...targets),
      element(ids.info, infoContent, durationOf(durationMs)),
    ]);
    return Buffer.concat([start, gap(roomLength - start.length)]);
  }

  function writeCues(): Uint8Array {
    const points = cues.map(({ timeMs, clusterPosition }) =>
      element(
        ids.cuePoint,
        element(ids.cueTime, numberBytes(timeMs, 8)),
        element(
          ids.cueTrackPositions,
          element(ids.cueTrack, numberBytes(videoTrack ?? 1, 1)),
          element(ids.cueClusterPosition, numberBytes(clusterPosition, 8)),
        ),
      ),
    );
    return points.length > 0 ? element(ids.cues, ...points) : Buffer.alloc(0);
  }

  /** Each cluster reaches up to the next one. */
  function closeClusters() {
    return clusters.flatMap(({ position: start, isOpen }, index) => {
      if (!isOpen) return [];
      const end = clusters[index + 1]?.position ?? completeLength;
      const position = start + 4;
      return [{ position, data: sizeBytes(end - position - LONG_SIZE) }];
    });
  }

  return {
    add(bytes) {
      const data = unread.length > 0 ? Buffer.concat([unread, bytes]) : bytes;
      let output = bytes;
      let at = 0;
      for (;;) {
        const skipped = Math.min(toSkip, data.length - at);
        at += skipped;
        toSkip -= skipped;
        if (toSkip > 0) break;
        completeLength = position + at;
        if (data[at] === 0) {
          // No element begins like this: the computer went down before the file was on its disk.
          toSkip = Number.POSITIVE_INFINITY;
          continue;
        }
        const found = readMatroskaElement(data, at);
        if (!found) break;
        if (hasRoom && found.id === ids.cues) {
          // The file was completed before: this list ends it, and is written anew.
          toSkip = Number.POSITIVE_INFINITY;
          continue;
        }
        const { id, start, end } = found;
        const needed = neededLength(found);
        if (start + needed > data.length) break;

        read(found, at, data.subarray(start, start + needed));
        at = start;
        if (id === ids.segment && !hasRoom) {
          const before = start - unread.length;
          const room = gap(roomLength);
          output = Buffer.concat([bytes.subarray(0, before), room, bytes.subarray(before)]);
          position += roomLength;
        }
        const isContainer = id === ids.segment || id === ids.cluster;
        if (!isContainer) toSkip = end - start;
      }
      unread = Buffer.from(data.subarray(at));
      position += at;
      return output;
    },

    finish(givenMs, { isSeekable } = { isSeekable: true }) {
      if (!isSeekable) cues.length = 0;
      const { info } = places;
      if (!info) return { durationMs: null, fileLength: position + unread.length, writes: [] };
      const { rest, durationMs: earlierMs } = separateDuration(info.content);
      const durationMs = Math.max(givenMs ?? earlierMs ?? 0, lastTimeMs);
      const cueList = writeCues();
      const segmentSize = sizeBytes(completeLength + cueList.length - segmentStart);
      const start = writeStart(rest, durationMs);
      // An earlier ending has moved it into the room, where the new start takes its place.
      const isInRoom = info.position < segmentStart + roomLength;
      return {
        durationMs,
        fileLength: completeLength,
        writes: [
          { position: segmentStart - LONG_SIZE, data: Buffer.concat([segmentSize, start]) },
          ...(isInRoom ? [] : [{ position: info.position, data: gap(info.length) }]),
          ...closeClusters(),
          { position: completeLength, data: cueList },
        ],
      };
    },
  };
}
