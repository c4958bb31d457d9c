/** The elements of a Matroska file that lead to its key pictures. */
const SEGMENT = 0x18538067;
const SEEK_HEAD = 0x114d9b74;
const SEEK = 0x4dbb;
const SEEK_ID = 0x53ab;
const SEEK_POSITION = 0x53ac;
const CUES = 0x1c53bb6b;
const CUE_POINT = 0xbb;
const CUE_TIME = 0xb3;
const CUE_TRACK_POSITIONS = 0xb7;
const CUE_CLUSTER_POSITION = 0xf1;
const CLUSTER = 0x1f43b675;
const TIMESTAMP = 0xe7;
const SIMPLE_BLOCK = 0xa3;
const KEY_FRAME_FLAG = 0x80;

/** Enough for a key picture of most screens, so that one request fetches it. */
const FIRST_BYTES = 192 * 1024;
/** Another key picture of the same screen is hardly larger. */
const MOST_GROWTH = 1.25;
const START_BYTES = 4096;

interface Element {
  id: number;
  start: number;
  end: number;
}

/** A number whose first byte's leading zeros tell how many bytes follow it. */
function readNumber(bytes: Uint8Array, at: number, keepsMarker: boolean) {
  const length = Math.clz32(bytes[at] ?? 0) - 23;
  let value = keepsMarker ? bytes[at]! : bytes[at]! & (0xff >> length);
  for (let index = 1; index < length; index++) value = value * 256 + (bytes[at + index] ?? 0);
  return { value, next: at + length };
}

function readElement(bytes: Uint8Array, at: number): Element {
  const id = readNumber(bytes, at, true);
  const size = readNumber(bytes, id.next, false);
  return { id: id.value, start: size.next, end: size.next + size.value };
}

function* readElements(bytes: Uint8Array, start = 0, end = bytes.length): Generator<Element> {
  for (let at = start; at < end; ) {
    const element = readElement(bytes, at);
    yield element;
    at = element.end;
  }
}

const numberIn = (bytes: Uint8Array, { start, end }: Element) =>
  bytes.subarray(start, end).reduce((value, byte) => value * 256 + byte, 0);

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
    const header = readElement(start, 0);
    const segment = readElement(start, header.end);
    const seekHead = readElement(start, segment.start);
    if (segment.id !== SEGMENT || seekHead.id !== SEEK_HEAD) return null;
    for (const seek of readElements(start, seekHead.start, seekHead.end)) {
      if (seek.id !== SEEK) continue;
      const fields = [...readElements(start, seek.start, seek.end)];
      const find = (id: number) => numberIn(start, fields.find((field) => field.id === id)!);
      if (find(SEEK_ID) !== CUES) continue;
      const cuesAt = segment.start + find(SEEK_POSITION);
      const size = readElement(await read(cuesAt, cuesAt + 16), 0).end;
      const cues = await read(cuesAt, cuesAt + size);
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
    const cluster = readElement(bytes, 0);
    if (cluster.id !== CLUSTER) return null;
    for (const element of readElements(bytes, cluster.start)) {
      const { id, start, end } = element;
      if (id !== SIMPLE_BLOCK && id !== TIMESTAMP) return null;
      const isKey = (bytes[start + 3]! & KEY_FRAME_FLAG) !== 0;
      if (id === TIMESTAMP || bytes[start] !== 0x80 + this.track || !isKey) continue;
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

function readKeys(bytes: Uint8Array, segmentStart: number): Key[] {
  const cues = readElement(bytes, 0);
  return [...readElements(bytes, cues.start, cues.end)]
    .filter(({ id }) => id === CUE_POINT)
    .map((point) => {
      const fields = [...readElements(bytes, point.start, point.end)];
      const time = fields.find(({ id }) => id === CUE_TIME)!;
      const track = fields.find(({ id }) => id === CUE_TRACK_POSITIONS)!;
      const position = [...readElements(bytes, track.start, track.end)].find(
        ({ id }) => id === CUE_CLUSTER_POSITION,
      )!;
      return { ms: numberIn(bytes, time), position: segmentStart + numberIn(bytes, position) };
    });
}
