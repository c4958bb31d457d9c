/*
 * Gives `explainFailure` raw messages as the app, the browser and the system word them, and checks
 * that the text for people contains the right advice.
 */
import { expect, test } from 'vitest';
import { explainFailure } from './explainFailure';

// Some messages fit several causes. 'Failed to fetch' must count as a missing recording although
// it is also a decoder failure, and a damaged file must be recognised inside the decoder's
// message.
test.each([
  ['Error: ENOSPC: no space left on device, write', 'The disk is full. Free some space'],
  ['There is no room left for the frames of the video', 'The disk is full. Free some space'],
  [
    'The file can’t be opened. It may have been moved or deleted.',
    'The recording “take 1.mp4” can’t be opened.',
  ],
  [
    '[VIDEO_DECODE_FAILED] VideoDecoder failure: Failed to fetch (codec=avc1)',
    'The recording “take 1.mp4” can’t be opened.',
  ],
  [
    'VideoDecoder failure: The file is damaged: it breaks off at 14.5 of 20.0 s (codec=avc1)',
    'The recording is damaged: it breaks off at 14.5 of 20.0 s.',
  ],
  [
    'The sound file “music.mp3” can’t be read: It may have been moved or deleted.',
    'The sound file “music.mp3” can’t be read.',
  ],
  [
    'The video “face.mp4” can’t be read: It may have been moved or deleted.',
    'The video “face.mp4” can’t be read.',
  ],
  ['Video encoding not supported on this system.', 'Choose a lower quality'],
  ['FFmpeg audio mux exited with code unknown (signal SIGKILL)', 'Export it again'],
])('people are told what to do: %s', (message, advice) => {
  // The recording is expected as “take 1.mp4”, so the folders and the `%20` of this URL must be
  // gone.
  expect(explainFailure(message, 'file:///films/take%201.mp4')).toContain(advice);
});
