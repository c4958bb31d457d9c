import type { FrameTimes } from '../picture/frameContent';
import type { Size } from '../types';
import { ColorPixels } from './ColorPixels';
import { PixelMemory, type PlanarPicture } from './PixelMemory';
import { toVideoFrame } from './toVideoFrame';

/**
 * Gives pictures of red, green and blue the colours of videos. Left to the encoder, some players would
 * show them too dark or too pale.
 */
export class VideoColors {
  private readonly pixels: ColorPixels;
  private readonly picture: PlanarPicture;

  private constructor(
    private readonly memory: PixelMemory,
    private readonly size: Size,
  ) {
    this.pixels = new ColorPixels(memory);
    this.picture = memory.allocatePicture(size, true);
  }

  static async open(size: Size): Promise<VideoColors> {
    return new VideoColors(await PixelMemory.open(), size);
  }

  async read(frame: VideoFrame): Promise<void> {
    await frame.copyTo(this.pixels.take(this.size), { format: 'RGBA' });
    this.pixels.toPicture(this.picture);
  }

  takeFrame(times: FrameTimes): VideoFrame {
    return toVideoFrame(this.memory, this.picture, times);
  }
}
