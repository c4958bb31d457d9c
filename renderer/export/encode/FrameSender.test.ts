/*
 * Runs a sender against a mocked frame file, with the test itself reading the frames at the other
 * end of a message channel. Twenty frames go out in two parts, and the first part is answered
 * late, so a place that was reused too early would show up as a wrong number.
 */
import { expect, test, vi } from 'vitest';
import { FrameSender, type FramesTaken, type PassedFrames } from './FrameSender';

const file = vi.hoisted(() => ({ name: 'frames', places: [] as number[], remove: async () => {} }));
vi.mock('../../scene/media/FrameFile', () => ({
  FrameFile: {
    create: async () =>
      Object.assign(file, {
        write: (frame: Uint8Array, place: number) => {
          // A frame is a single byte holding its own number, so a place tells which frame was
          // written there last.
          file.places[place] = frame[0]!;
        },
      }),
  },
}));

test('a frame stays in its place until it is read, also when a later part is encoded first', async () => {
  const { port1, port2 } = new MessageChannel();
  const held: PassedFrames[] = [];
  const read: number[][] = [[], []];
  const take = ({ id, frames }: PassedFrames) => {
    read[frames.part]!.push(...frames.places.map((place) => file.places[place]!));
    port1.postMessage({ id } satisfies FramesTaken);
  };
  // The encoder of the first part is slow to start.
  port1.onmessage = ({ data }: MessageEvent<PassedFrames>) => {
    if (data.frames.part === 0) held.push(data);
    else take(data);
  };

  const sender = await FrameSender.open(port2);
  const sending = (async () => {
    for (let frame = 0; frame < 20; frame++) {
      const part = frame < 4 ? 0 : 1;
      await sender.send(Uint8Array.of(frame), part);
      if (frame === 3) sender.endPart(0);
    }
    sender.endPart(1);
    await sender.finish();
  })();
  await new Promise((resolve) => setTimeout(resolve, 50));
  // Part 0 is read only now; had its places been filled again meanwhile, later numbers would come
  // out instead of 0 to 3.
  for (const frames of held.splice(0)) take(frames);
  await sending;
  port1.close();
  expect(read).toEqual([[0, 1, 2, 3], Array.from({ length: 16 }, (_, i) => i + 4)]);
});
