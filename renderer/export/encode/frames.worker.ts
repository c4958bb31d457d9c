/*
 * Copies the raw I420 pixels of video frames into one reused buffer and passes them to a
 * `FrameSender` over the port that came with `open`. Requests run strictly in the order of their
 * arrival on a single promise chain, and each gets one answer with its id. `open` has to come
 * first, because the others use the sender it creates.
 */
import { errorMessage } from '../../../bridge/errorMessage';
import { FrameSender } from './FrameSender';

/** What the page asks of it, one after another. */
export type FramesRequest =
  { name: 'open'; port: MessagePort } | { name: 'encode'; frame: VideoFrame } | { name: 'finish' };

export interface FramesCall {
  id: number;
  request: FramesRequest;
}

export interface FramesAnswer {
  /** Of the call. */
  id: number;
  /** Missing when all went well. */
  error?: string;
}

let sender: FrameSender | null = null;
let room = new Uint8Array();

async function encode(frame: VideoFrame): Promise<void> {
  try {
    if (frame.format !== 'I420') throw new Error(`Frames can’t be ${frame.format}`);
    const size = frame.allocationSize();
    if (room.length !== size) room = new Uint8Array(size);
    await frame.copyTo(room);
  } finally {
    frame.close();
  }
  // Awaited because the next frame overwrites the same buffer; the chain starts no other request
  // before this settles.
  await sender!.send(room, 0);
}

async function answer(call: FramesRequest): Promise<void> {
  if (call.name === 'open') sender = await FrameSender.open(call.port);
  else if (call.name === 'encode') await encode(call.frame);
  else {
    sender!.endPart(0);
    await sender!.finish();
  }
}

let work: Promise<void> = Promise.resolve();

self.onmessage = ({ data: { id, request } }: MessageEvent<FramesCall>) => {
  // A failure becomes an answer with `error`, not a rejection, so the requests behind it still
  // run.
  work = work
    .then(() => answer(request))
    .then(
      () => ({ id }),
      (error) => ({ id, error: errorMessage(error) }),
    )
    .then((reply: FramesAnswer) => self.postMessage(reply));
};
