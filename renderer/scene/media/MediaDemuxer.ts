import type {
  DemuxerAnswer,
  DemuxerCall,
  DemuxerCalls,
  MediaInfo,
  MediaPacket,
  ReadingRequest,
  SoundBlock,
  SoundRequest,
} from './demuxerMessages';
import { resolveLocalMediaPath } from './mediaReferences';
import { resolveStreamableMediaUrl } from './mediaUrls';

/** Takes a media file apart into encoded packets, in a worker of its own. */
export class MediaDemuxer {
  private readonly worker = new Worker(new URL('./demuxer.worker.ts', import.meta.url), {
    type: 'module',
  });
  private readonly waiting = new Map<
    number,
    { resolve(result: unknown): void; reject(error: Error): void }
  >();
  private lastId = 0;
  private openedInfo: MediaInfo | null = null;

  private constructor() {
    this.worker.onmessage = ({ data }: MessageEvent<DemuxerAnswer>) => {
      const call = this.waiting.get(data.id);
      this.waiting.delete(data.id);
      if (data.status === 'done') call?.resolve(data.result);
      else call?.reject(new Error(data.message));
    };
    this.worker.onerror = (event) => this.end(new Error(event.message || 'The demuxer stopped'));
  }

  static async open(source: string | Blob): Promise<MediaDemuxer> {
    const demuxer = new MediaDemuxer();
    try {
      demuxer.openedInfo = await demuxer.call('open', source);
      return demuxer;
    } catch (error) {
      demuxer.destroy();
      throw error;
    }
  }

  get info(): MediaInfo {
    return this.openedInfo!;
  }

  /** In decoding order. Leaving the loop ends the reading. */
  readPackets(request: ReadingRequest) {
    return this.read<MediaPacket>(request);
  }

  readSound(startTime: number) {
    return this.read<SoundBlock>({ track: 'sound', startTime });
  }

  private async *read<Item extends MediaPacket | SoundBlock>(
    request: ReadingRequest | SoundRequest,
  ): AsyncGenerator<Item, void, undefined> {
    const reading = await this.call('startReading', request);
    // The next ones are fetched while the caller works on these.
    let coming = this.call('readOn', reading);
    try {
      for (;;) {
        const items = await coming;
        if (items.length === 0) return;
        coming = this.call('readOn', reading);
        coming.catch(() => {});
        yield* items as Item[];
      }
    } finally {
      this.call('stopReading', reading).catch(() => {});
    }
  }

  destroy(): void {
    this.end(new Error('The media file was closed'));
  }

  private end(reason: Error): void {
    this.worker.terminate();
    for (const { reject } of this.waiting.values()) reject(reason);
    this.waiting.clear();
    this.isEnded = true;
  }

  private isEnded = false;

  private call<Name extends keyof DemuxerCalls>(
    name: Name,
    argument: Parameters<DemuxerCalls[Name]>[0],
  ): Promise<ReturnType<DemuxerCalls[Name]>> {
    if (this.isEnded) return Promise.reject(new Error('The media file was closed'));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve: resolve as (result: unknown) => void, reject });
      this.worker.postMessage({ id, name, argument } as DemuxerCall);
    });
  }
}

/** For a server that can't give a part of a file. */
async function fetchWhole(url: string): Promise<Blob> {
  const response = await fetch(url);
  if (!response.ok) {
    throw new Error(`Failed to load media resource: ${response.status} ${response.statusText}`);
  }
  return response.blob();
}

/** `useFallbackMediaSource` doesn't try to stream what isn't a local file. */
export async function openMedia(
  reference: string,
  { useFallbackMediaSource = false } = {},
): Promise<MediaDemuxer> {
  const url = await resolveStreamableMediaUrl(reference);
  const isLocal = resolveLocalMediaPath(reference) !== null;
  if (isLocal) return MediaDemuxer.open(url);
  if (!useFallbackMediaSource) {
    try {
      return await MediaDemuxer.open(url);
    } catch {
      // Perhaps it can be read in one piece.
    }
  }
  return MediaDemuxer.open(await fetchWhole(url));
}
