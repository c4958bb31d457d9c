import {
  matroskaIds as ids,
  KEY_FRAME_FLAG,
  type MatroskaElement,
  readMatroskaElement,
  readMatroskaElements,
  readMatroskaNumber,
} from '../../../bridge/matroska';

/** Enough for a key picture of most screens, so that one request fetches it. */
const FIRST_BYTES = 192 * 1024;
/** Another key picture of the same screen is hardly larger. */
const MOST_GROWTH = 1.25;
const START_BYTES = 4096;

const numberIn = (bytes: Uint8Array, { start, end }: MatroskaElement) =>
  readMatroskaNumber(bytes.subarray(start, end));

interface Key {
  ms: number;
  position: number;
}

/**
 * Finds the key pictures of the program's own recordings. Others who read such files want everything up
 * to the next one, too, which is twenty times as much.
 */
export class RecordingKeys {
  private expectedBytes = FIRST_BYTES;

  private constructor(
    private readonly read: (start: number, end: number) => Promise<Uint8Array>,
    private readonly keys: readonly Key[],
    private readonly track: number,
  ) {}

  /** Null for a file of another kind. `track` is the number of the video's. */
  static async open(read: RecordingKeys['read'], track: number): Promise<RecordingKeys | null> {
    const start = await read(0, START_BYTES);
    const header = readMatroskaElement(start, 0);
    const segment = header && readMatroskaElement(start, header.end);
    const seekHead = segment && readMatroskaElement(start, segment.start);
    if (segment?.id !== ids.segment || seekHead?.id !== ids.seekHead) return null;
    for (const seek of readMatroskaElements(start, seekHead)) {
      if (seek.id !== ids.seek) continue;
      const fields = [...readMatroskaElements(start, seek)];
      const find = (id: number) => numberIn(start, fields.find((field) => field.id === id)!);
      if (find(ids.seekId) !== ids.cues) continue;
      const cuesAt = segment.start + find(ids.seekPosition);
      const list = readMatroskaElement(await read(cuesAt, cuesAt + 16), 0);
      if (!list) return null;
      const cues = await read(cuesAt + list.start, cuesAt + list.end);
      return new RecordingKeys(read, readKeys(cues, segment.start), track);
    }
    return null;
  }

  /** When the last one before a moment is shown. */
  findMs(momentMs: number): number | undefined {
    return this.findKey(momentMs)?.ms;
  }

  private findKey(momentMs: number): Key | undefined {
    return this.keys.findLast(({ ms }) => ms <= momentMs) ?? this.keys[0];
  }

  /** The last key picture before a moment, as a decoder takes it. */
  async find(momentMs: number): Promise<{ ms: number; data: Uint8Array } | null> {
    const key = this.findKey(momentMs);
    if (!key) return null;
    const bytes = await this.read(key.position, key.position + this.expectedBytes);
    const cluster = readMatroskaElement(bytes, 0);
    if (cluster?.id !== ids.cluster) return null;
    let clusterMs = 0;
    const fields = readMatroskaElements(bytes, { start: cluster.start, end: bytes.length });
    for (const { id, start, end } of fields) {
      if (id === ids.timestamp) clusterMs = numberIn(bytes, { id, start, end });
      // Others keep their pictures in groups, where nothing tells which are key pictures.
      if (id === ids.blockGroup) return null;
      if (id !== ids.simpleBlock || bytes[start] !== 0x80 + this.track) continue;
      const isKey = (bytes[start + 3]! & KEY_FRAME_FLAG) !== 0;
      const ms = clusterMs + (((bytes[start + 1]! << 24) >> 16) | bytes[start + 2]!);
      // While the screen stands still, others put several into one cluster.
      if (!isKey || ms !== key.ms) continue;
      const isWhole = end <= bytes.length;
      this.expectedBytes = Math.ceil(MOST_GROWTH * end);
      const data = isWhole
        ? bytes.subarray(start + 4, end)
        : await this.read(key.position + start + 4, key.position + end);
      return { ms: key.ms, data };
    }
    return null;
  }
}

function readKeys(cues: Uint8Array, segmentStart: number): Key[] {
  return [...readMatroskaElements(cues)]
    .filter(({ id }) => id === ids.cuePoint)
    .map((point) => {
      const fields = [...readMatroskaElements(cues, point)];
      const time = fields.find(({ id }) => id === ids.cueTime)!;
      const track = fields.find(({ id }) => id === ids.cueTrackPositions)!;
      const position = [...readMatroskaElements(cues, track)].find(
        ({ id }) => id === ids.cueClusterPosition,
      )!;
      return { ms: numberIn(cues, time), position: segmentStart + numberIn(cues, position) };
    });
}
