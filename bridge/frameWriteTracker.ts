import type { PageConnection } from './PageConnection';
import type { FrameWriteOutcome, NativeFrameWriteResult } from './records/nativeExport';

interface PendingFrameWrite {
  sessionId: string;
  complete(outcome: FrameWriteOutcome): void;
}

/**
 * Encoded video goes out without waiting for a reply, so that many writes can be under way; this
 * matches the answers, which come as events, to the calls that wait for them.
 */
export class FrameWriteTracker {
  readonly #connection: PageConnection;
  readonly #pendingWrites = new Map<number, PendingFrameWrite>();
  #nextRequestId = 1;
  #subscribed = false;

  constructor(connection: PageConnection) {
    this.#connection = connection;
  }

  write(
    channel: 'native-video-export-write-frame-async' | 'native-video-export-write-frames-async',
    sessionId: string,
    data: { frameData: Uint8Array } | { frameDataList: Uint8Array[] },
  ): Promise<FrameWriteOutcome> {
    this.#subscribe();
    const requestId = this.#nextRequestId;
    this.#nextRequestId += 1;
    return new Promise((complete) => {
      this.#pendingWrites.set(requestId, { sessionId, complete });
      this.#connection.post(channel, { sessionId, requestId, ...data });
    });
  }

  /** No write of the session waits any longer. */
  settleSession(sessionId: string, outcome: FrameWriteOutcome): void {
    for (const [requestId, write] of this.#pendingWrites) {
      if (write.sessionId !== sessionId) continue;
      this.#pendingWrites.delete(requestId);
      write.complete(outcome);
    }
  }

  #subscribe(): void {
    if (this.#subscribed) return;
    this.#subscribed = true;
    this.#connection.subscribe('native-video-export-write-frame-result', (result) => {
      const { requestId, success, error } = result as NativeFrameWriteResult;
      const write = this.#pendingWrites.get(requestId);
      this.#pendingWrites.delete(requestId);
      write?.complete({ success: success === true, error });
    });
  }
}
