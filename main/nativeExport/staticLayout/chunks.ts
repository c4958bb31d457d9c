import type { FrameRange } from './layoutArgs';

/** Pieces of a film that follow each other, each as long as is allowed. */
export function planChunks(frameCount: number, mostFrames: number): FrameRange[] {
  const count = Math.ceil(frameCount / mostFrames);
  return Array.from({ length: count }, (_, index) => ({
    start: index * mostFrames,
    end: Math.min(frameCount, (index + 1) * mostFrames),
  }));
}

export const isCudaOutOfMemory = (printed: string) =>
  /CUDA_ERROR_OUT_OF_MEMORY|cuMemAlloc.*out of memory/i.test(printed);

/** FFmpeg's lists take a path between quotes, and a quote only outside of them. */
export const concatListLine = (path: string) =>
  `file '${path.replaceAll('\\', '/').replaceAll("'", String.raw`'\''`)}'`;

export const buildConcatArgs = (list: string, outputPath: string): string[] => [
  ...['-y', '-hide_banner', '-loglevel', 'error', '-f', 'concat', '-safe', '0', '-i', list],
  ...['-c', 'copy', '-movflags', '+faststart', outputPath],
];
