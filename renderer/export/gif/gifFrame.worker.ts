/*
 * Answers each frame message with its GIF bytes, moved rather than copied.
 */
import { encodeGifFrame, type GifFrame } from './encodeGifFrame';

addEventListener('message', ({ data }: MessageEvent<GifFrame>) => {
  const bytes = encodeGifFrame(data);
  postMessage(bytes, { transfer: [bytes.buffer] });
});
