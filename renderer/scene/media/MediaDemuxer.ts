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
import { PendingCalls } from './PendingCalls';

/** What another thread needs to read a file that is open here; it ends with the one that opened it. */
export interface SharedMedia {
  port: MessagePort;
  info: MediaInfo;
}

/**
 * Workers that are started before a file is opened, because loading their code takes longer than
 * opening it.
 */
const spareWorkers: Worker[] = [];

const startWorker = () =>
  new Worker(new URL('./demuxer.worker.ts', import.meta.url), { type: 'module' });

/** Starts workers ahead, so that this many of the next files open sooner. */
export function prepareDemuxers(count: number): void {
  while (spareWorkers.length < count) spareWorkers.push(startWorker());
}

/** Takes a media file apart into encoded packets, in a worker of its own. */
export class MediaDemuxer {
  private readonly calls = new PendingCalls();
  private openedInfo: MediaInfo | null = null;

  private constructor(private readonly worker: Worker | MessagePort) {
    worker.onmessage = ({ data }: MessageEvent<DemuxerAnswer>) => {
      if (data.status === 'done') this.calls.resolve(data.id, data.result);
      else this.calls.reject(data.id, new Error(data.message));
    };
  }

  static async open(source: string | Blob): Promise<MediaDemuxer> {
    const worker = spareWorkers.pop() ?? startWorker();
    const demuxer = new MediaDemuxer(worker);
    worker.onerror = (event) => demuxer.end(new Error(event.message || 'The demuxer stopped'));
    try {
      demuxer.openedInfo = await demuxer.call('open', source);
      return demuxer;
    } catch (error) {
      demuxer.destroy();
      throw error;
    }
  }

  /** The same file, as another thread has shared it. */
  static join({ port, info }: SharedMedia): MediaDemuxer {
    const demuxer = new MediaDemuxer(port);
    demuxer.openedInfo = info;
    return demuxer;
  }

  /** To be sent to one other thread, with its port handed over. */
  share(): SharedMedia {
    const { port1, port2 } = new MessageChannel();
    this.worker.postMessage(port1, [port1]);
    return { port: port2, info: this.info };
  }

  get info(): MediaInfo {
    return this.openedInfo!;
  }

  /** Seconds. A moving wallpaper starts anew there, though its sound may go on. */
  findPictureEnd(): Promise<number> {
    return this.call('findPictureEnd', null);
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
    if (this.worker instanceof MessagePort) this.worker.close();
    else this.worker.terminate();
    this.calls.rejectAll(reason);
    this.isEnded = true;
  }

  private isEnded = false;

  private call<Name extends keyof DemuxerCalls>(
    name: Name,
    argument: Parameters<DemuxerCalls[Name]>[0],
  ): Promise<ReturnType<DemuxerCalls[Name]>> {
    if (this.isEnded) return Promise.reject(new Error('The media file was closed'));
    const { id, answered } = this.calls.add<ReturnType<DemuxerCalls[Name]>>();
    this.worker.postMessage({ id, name, argument } as DemuxerCall);
    return answered;
  }
}

/** Fetches the whole file, for a server that can't send a part of it. */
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
      // Some servers can't answer with a part of a file, so it is fetched whole below.
    }
  }
  return MediaDemuxer.open(await fetchWhole(url));
}
