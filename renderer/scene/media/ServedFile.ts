import { CustomSource } from 'mediabunny';
import { createMissingMediaError } from './missingMedia';

const PART_BYTES = 2 ** 20;
/** Several threads read a recording at the same time, each at another place. */
const MOST_PARTS = 6;

/**
 * Reads a file of this machine's own server and holds only what lies around the readers. As a stream, an
 * answer would pile up in the browser, which takes in all that it gets.
 */
class ServedFile {
  /** By their place in the file; the latest are the last. */
  private readonly parts = new Map<number, Promise<Uint8Array>>();
  private size = 0;

  constructor(private readonly url: string) {}

  async readSize(): Promise<number> {
    await this.readPart(0);
    return this.size;
  }

  async read(start: number, end: number): Promise<Uint8Array> {
    const bytes = new Uint8Array(end - start);
    for (let place = start - (start % PART_BYTES); place < end; place += PART_BYTES) {
      const part = await this.readPart(place);
      const from = Math.max(start, place);
      bytes.set(part.subarray(from - place, end - place), from - start);
    }
    return bytes;
  }

  private readPart(place: number): Promise<Uint8Array> {
    const { parts } = this;
    const part = parts.get(place) ?? this.fetch(place, place + PART_BYTES);
    parts.delete(place);
    parts.set(place, part);
    if (parts.size > MOST_PARTS) parts.delete(parts.keys().next().value!);
    return part;
  }

  async fetch(start: number, end: number): Promise<Uint8Array> {
    const range = `bytes=${start}-${end - 1}`;
    const response = await fetch(this.url, { headers: { Range: range }, cache: 'no-store' });
    const size = Number(response.headers.get('Content-Range')?.split('/')[1] ?? 0);
    // Status 416 is the answer for an empty file, which has no first byte. What a file has lost since
    // it was opened would be read as zeros.
    if ((!response.ok && response.status !== 416) || size < this.size) {
      throw createMissingMediaError();
    }
    this.size = size;
    return new Uint8Array(await response.arrayBuffer());
  }
}

export function openServedFile(url: string): CustomSource {
  const file = new ServedFile(url);
  return new CustomSource({
    getSize: () => file.readSize(),
    read: (start, end) => file.read(start, end),
    // Most packets are small: it keeps those that follow at hand.
    prefetchProfile: 'fileSystem',
    maxCacheSize: 4 * PART_BYTES,
  });
}

export function readServedPlaces(url: string) {
  const file = new ServedFile(url);
  return (start: number, end: number) => file.fetch(start, end);
}

/** Reads hardly more than it is asked for, because the next place will be far away. */
export function openServedPlaces(url: string): CustomSource {
  const file = new ServedFile(url);
  return new CustomSource({
    getSize: () => file.readSize(),
    read: (start, end) => file.fetch(start, end),
    prefetchProfile: 'fileSystem',
    maxCacheSize: 8 * PART_BYTES,
  });
}
