/*
 * Stores a transcript as JSON in a file named after its video and reads it back; both directions
 * get the path from `pathOf`.
 */
import type { LiveTranscript } from '../../bridge/records/cloud';
import { readPlainFile } from '../ground/plainFile';
import { writeInPlace } from '../ground/replaceFile';
import { isStructured } from './errors';

const longestText = 200_000;
const mostWords = 50_000;

const pathOf = (videoPath: string) => `${videoPath}.quillary-transcript.json`;

/** Keeps what was heard while recording beside the video; silence is not kept. */
export async function saveLiveTranscript(videoPath: string, transcript: unknown): Promise<void> {
  if (!isStructured(transcript)) return;
  const { text, words } = transcript;
  // Returning here leaves the file of an earlier save as it was.
  if (typeof text !== 'string' || text.trim() === '') return;
  const stored = {
    text: text.slice(0, longestText),
    words: Array.isArray(words) ? words.slice(0, mostWords) : [],
  };
  await writeInPlace(pathOf(videoPath), JSON.stringify(stored));
}

export async function readLiveTranscript(videoPath: string): Promise<LiveTranscript | null> {
  try {
    // A missing file, broken JSON and a stored `null` all end in the catch; of the fields, just
    // `text` is checked.
    const stored = JSON.parse(await readPlainFile(pathOf(videoPath))) as LiveTranscript;
    return typeof stored.text === 'string' ? stored : null;
  } catch {
    return null;
  }
}
