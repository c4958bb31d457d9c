import type { FileHandle } from 'node:fs/promises';
import { STORED_FRAMES_START } from '../../bridge/records/nativeExport';

/** Fills the buffer with a frame that a page has put into a file of its own. */
export async function readStoredFrame(
  file: FileHandle,
  place: number,
  frame: Buffer,
): Promise<void> {
  const position = STORED_FRAMES_START + place * frame.length;
  const { bytesRead } = await file.read(frame, 0, frame.length, position);
  if (bytesRead < frame.length) throw new Error('A frame of the video is incomplete');
}
