import { awaitedLater } from '../../../bridge/awaitedLater';
import type { SharedEncoder } from '../encode/videoRoute';
import type { LanePacket } from './laneMessages';

/** Writes encoded frames in the order of the video, although they arrive in any order. */
export class PacketQueue {
  /** Microseconds, of those that aren't written yet. */
  private readonly expected: number[] = [];
  private readonly waiting = new Map<number, LanePacket>();
  private hasRoom: Promise<void> = Promise.resolve();

  constructor(private readonly write: SharedEncoder['write']) {}

  /** Says which frame comes next in the video. */
  expect(timestamp: number): void {
    this.expected.push(timestamp);
  }

  add(packet: LanePacket): void {
    this.waiting.set(packet.timestamp, packet);
    for (;;) {
      const next = this.waiting.get(this.expected[0]!);
      if (!next) return;
      this.waiting.delete(next.timestamp);
      this.expected.shift();
      const { metadata, ...chunk } = next;
      this.hasRoom = awaitedLater(this.write(new EncodedVideoChunk(chunk), metadata));
    }
  }

  /** Fails when writing does. */
  waitForRoom(): Promise<void> {
    return this.hasRoom;
  }

  /** After the last packet. */
  async finish(): Promise<void> {
    await this.hasRoom;
    if (this.expected.length > 0) {
      throw new Error(`The encoder has lost ${this.expected.length} frames`);
    }
  }
}
