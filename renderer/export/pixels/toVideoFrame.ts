/*
 * Presents the planes of a picture in pixel memory as one I420 video frame, through a single view
 * with offsets counted from y.
 */
import type { FrameTimes } from '../picture/frameContent';
import type { PixelMemory, PlanarPicture } from './PixelMemory';

const VIDEO_COLORS: VideoColorSpaceInit = {
  primaries: 'bt709',
  transfer: 'bt709',
  matrix: 'bt709',
  fullRange: false,
};

/** A picture with colours of half its size, as encoders take it. */
export function toVideoFrame(
  memory: PixelMemory,
  { y, u, v }: PlanarPicture,
  times: FrameTimes,
): VideoFrame {
  // The planes must lie in one stretch, y first and v last.
  const end = v.address + v.stride * v.height;
  return new VideoFrame(memory.view(y.address, end - y.address), {
    ...{ codedWidth: y.width, codedHeight: y.height, ...times },
    format: 'I420',
    layout: [y, u, v].map(({ address, stride }) => ({ offset: address - y.address, stride })),
    colorSpace: VIDEO_COLORS,
  });
}
