export interface Message {
  length: number;
  /** Null passes the message on as it comes, without waiting for its end. */
  change: ((message: Buffer) => Buffer | Promise<Buffer>) | null;
}

/**
 * Cuts a byte stream into messages and changes some of them. `readHead` is asked once for every
 * message, and again with more data while it answers null. Each chunk waits for the one before.
 */
export function createMessageStream(
  readHead: (data: Buffer) => Message | null,
): (chunk: Buffer) => Promise<Buffer> {
  let waiting: Buffer = Buffer.alloc(0);
  let current: Message | null = null;
  return async (chunk) => {
    const out: Buffer[] = [];
    let data: Buffer = waiting.length > 0 ? Buffer.concat([waiting, chunk]) : chunk;
    while (data.length > 0) {
      current ??= readHead(data);
      if (!current || (current.change && data.length < current.length)) break;
      const part = data.subarray(0, current.length);
      data = data.subarray(part.length);
      out.push(current.change ? await current.change(part) : part);
      current.length -= part.length;
      if (current.length === 0) current = null;
    }
    waiting = data;
    return Buffer.concat(out);
  };
}
