import type { VideoExportConfig } from '../types';

const MOST_LANES = 4;
const FULL_HD_PIXELS = 1920 * 1080;

/**
 * How many lanes draw without slowing down the rest of the machine. Each needs about 250 MB, and three keep
 * eight processors busy, since decoders and encoders have threads of their own. `gigabytes` is the
 * machine's memory, as far as browsers tell it.
 */
export function countLanes(
  { width, height, encodingMode }: Pick<VideoExportConfig, 'width' | 'height' | 'encodingMode'>,
  hardwareConcurrency: number,
  gigabytes = 8,
): number {
  const forProcessors = Math.floor((3 / 8) * hardwareConcurrency);
  const forMemory = Math.floor(gigabytes / 2);
  // A lane for 4K takes 450 MB, and the third one saves only a seventh of the time. In the mode "quality"
  // it saves none, because x264 has most of the work.
  const isHeavy = width * height > 2 * FULL_HD_PIXELS || encodingMode === 'quality';
  return Math.max(1, Math.min(isHeavy ? 2 : MOST_LANES, forProcessors, forMemory));
}
