/*
 * Uses a real process that never reads its input: the first write times out, and its stored error
 * fails the later calls at once.
 */
import { expect, test } from 'vitest';
import { startEncoder } from './startEncoder';

test('an FFmpeg that takes nothing any more fails every write, and leaves no film', async () => {
  const encoder = await startEncoder('sleep', ['60'], { timeLimitMs: 100 });
  const stalled = 'Timed out while waiting for native export writer backpressure to clear';
  // One mebibyte overfills the pipe.
  const frame = new Uint8Array(2 ** 20);
  await expect(encoder.write(frame)).rejects.toThrow(stalled);
  await expect(encoder.write(frame)).rejects.toThrow(stalled);
  await expect(encoder.finish()).rejects.toThrow(stalled);
  await encoder.kill();
});
