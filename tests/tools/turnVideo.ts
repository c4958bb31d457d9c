import { readFile, writeFile } from 'node:fs/promises';

/**
 * Copies an MP4 as a phone that lies on its side would have written it. FFmpeg's option for that has
 * changed between its versions, and the file's format has not.
 */
export async function turnVideo(upright: string, turned: string): Promise<void> {
  const file = await readFile(upright);
  // The head of the first track: a matrix of nine numbers, then width and height.
  const matrix = file.indexOf('tkhd') + 44;
  const width = file.readInt32BE(matrix + 36);
  const quarterTurn = [0, -0x10000, 0, 0x10000, 0, 0, 0, width, 0x40000000];
  for (const [index, value] of quarterTurn.entries()) file.writeInt32BE(value, matrix + 4 * index);
  await writeFile(turned, file);
}
