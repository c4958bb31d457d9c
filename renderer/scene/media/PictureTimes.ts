import type { Span } from '../../project/types';
import type { FrameQueue, TimedFrame } from './FramePicker';
import type { MediaDemuxer } from './MediaDemuxer';

/** No H.264 decoder holds back more pictures than this before it shows one. */
const MOST_REORDERED = 16;

/** A picture that hasn't been decoded. */
interface PictureTime extends TimedFrame {
  /** A decoder can start with it. */
  isKey: boolean;
}

/** When the pictures of a video are shown, without decoding them. */
export class PictureTimes implements FrameQueue<PictureTime> {
  private readonly packets;
  /** The earliest first. */
  private readonly times: PictureTime[] = [];
  private isRead = false;

  constructor(demuxer: MediaDemuxer, spans: readonly Span[]) {
    this.packets = demuxer.readPackets({ track: 'video', spans, isTimesOnly: true });
  }

  get isOver(): boolean {
    return this.isRead && this.times.length === 0;
  }

  async next(): Promise<PictureTime | null> {
    while (!this.isRead && this.times.length <= MOST_REORDERED) {
      const { value: packet, done } = await this.packets.next();
      if (done) this.isRead = true;
      else this.insert({ timestamp: packet.timestamp, isKey: packet.type === 'key', close() {} });
    }
    return this.times.shift() ?? null;
  }

  close(): void {
    this.isRead = true;
    this.times.length = 0;
    void this.packets.return();
  }

  private insert(time: PictureTime): void {
    const { times } = this;
    let place = times.length;
    while (place > 0 && times[place - 1]!.timestamp > time.timestamp) place--;
    times.splice(place, 0, time);
  }
}
