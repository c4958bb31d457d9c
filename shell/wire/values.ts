/**
 * Turns the values that cross between a page and the main process into JSON text and the byte
 * arrays that lie beside it. JSON alone would lose `undefined`, numbers without a JSON form, dates
 * and bytes; each of these becomes a one-key record `{ [mark]: [kind, …] }`.
 */

const mark = '~';

const byteKinds: Record<string, new (buffer: ArrayBuffer) => ArrayBufferView> = {
  Uint8Array,
  Uint8ClampedArray,
  Int8Array,
  Uint16Array,
  Int16Array,
  Uint32Array,
  Int32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
};

type Marked =
  | ['undefined']
  | ['number', string]
  | ['bigint', string]
  | ['date', number | null]
  | ['map', unknown[]]
  | ['set', unknown[]]
  /** A record that itself has the key `mark`. */
  | ['record', [string, unknown][]]
  | ['bytes', string, length: number];

interface PackedValue {
  text: string;
  /** In the order in which they appear in the text. */
  bytes: Uint8Array[];
  /** False when the text is plain JSON, which then needs no second walk. */
  hasMarks: boolean;
}

export function packValue(value: unknown): PackedValue {
  const bytes: Uint8Array[] = [];
  let hasMarks = false;

  function marked(...content: Marked): Record<string, Marked> {
    hasMarks = true;
    return { [mark]: content };
  }

  function packObject(value: object): unknown {
    if (Array.isArray(value)) return packArray(value);
    if (ArrayBuffer.isView(value)) {
      bytes.push(new Uint8Array(value.buffer, value.byteOffset, value.byteLength));
      return marked('bytes', byteKindOf(value), value.byteLength);
    }
    if (value instanceof ArrayBuffer) {
      bytes.push(new Uint8Array(value));
      return marked('bytes', 'ArrayBuffer', value.byteLength);
    }
    if (value instanceof Date) {
      const time = value.getTime();
      return marked('date', Number.isNaN(time) ? null : time);
    }
    if (value instanceof Map) return marked('map', [...value].map(packArray));
    if (value instanceof Set) return marked('set', packArray([...value]));
    if (value instanceof Error) {
      return packRecord({ ...value, name: value.name, message: value.message });
    }
    return packRecord(value);
  }

  function packArray(items: unknown[]): unknown[] {
    const packed = Array.from(items, pack);
    return packed.every((item, index) => item === items[index]) ? items : packed;
  }

  function packRecord(record: object): unknown {
    const entries = Object.entries(record);
    const packed = entries.map(([key, item]): [string, unknown] => [key, pack(item)]);
    if (Object.hasOwn(record, mark)) return marked('record', packed);
    const isPlain =
      !('toJSON' in record) && packed.every(([, item], index) => item === entries[index]![1]);
    return isPlain ? record : Object.fromEntries(packed);
  }

  function pack(value: unknown): unknown {
    switch (typeof value) {
      case 'undefined':
        return marked('undefined');
      case 'number':
        return Number.isFinite(value) && !Object.is(value, -0)
          ? value
          : marked('number', Object.is(value, -0) ? '-0' : String(value));
      case 'bigint':
        return marked('bigint', String(value));
      case 'function':
      case 'symbol':
        throw new TypeError(`A ${typeof value} can't be sent on a channel`);
      case 'object':
        return value === null ? null : packObject(value);
      default:
        return value;
    }
  }

  return { text: JSON.stringify(pack(value)), bytes, hasMarks };
}

function byteKindOf(view: ArrayBufferView): string {
  const name = view.constructor.name;
  // Node.js hands out its own kind of byte array.
  return name in byteKinds ? name : 'Uint8Array';
}

/** `bytes` are the byte arrays of the message, one after the other. */
export function unpackValue(text: string, bytes: Uint8Array, hasMarks: boolean): unknown {
  const parsed: unknown = JSON.parse(text);
  if (!hasMarks) return parsed;
  let offset = 0;

  function unpackBytes(kind: string, length: number) {
    const part = bytes.subarray(offset, offset + length);
    offset += length;
    if (part.length !== length) throw new RangeError('A message lacks some of its bytes');
    // Never the kind of byte array that Node.js hands out: its `slice` shares the memory.
    if (kind === 'Uint8Array') return new Uint8Array(part.buffer, part.byteOffset, length);
    const copy = part.slice().buffer;
    if (kind === 'ArrayBuffer') return copy;
    const View = byteKinds[kind];
    if (!View) throw new TypeError(`Unknown kind of byte array: ${kind}`);
    return new View(copy);
  }

  function unpackMarked(content: Marked): unknown {
    switch (content[0]) {
      case 'undefined':
        return undefined;
      case 'number':
        return Number(content[1]);
      case 'bigint':
        return BigInt(content[1]);
      case 'date':
        return new Date(content[1] ?? Number.NaN);
      case 'map':
        return new Map(content[1].map(unpack) as [unknown, unknown][]);
      case 'set':
        return new Set(content[1].map(unpack));
      case 'record':
        return Object.fromEntries(content[1].map(([key, item]) => [key, unpack(item)]));
      case 'bytes':
        return unpackBytes(content[1], content[2]);
    }
  }

  function unpack(value: unknown): unknown {
    if (typeof value !== 'object' || value === null) return value;
    if (Array.isArray(value)) return value.map(unpack);
    if (Object.hasOwn(value, mark)) return unpackMarked((value as { [mark]: Marked })[mark]);
    return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, unpack(item)]));
  }

  return unpack(parsed);
}
