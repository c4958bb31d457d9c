import type { MessageKeyUnder } from '../locales/messages';
import { say } from '../locales/say';
import { nameMediaFile } from '../scene/media/mediaReferences';

type Cause = MessageKeyUnder<'editor.exportFailures'>;

/** The words of each failure that a user can mend; the first that fits. */
const CAUSES: readonly [RegExp, Cause][] = [
  [/disk is full|ENOSPC|no room left/i, 'diskFull'],
  // Before the recording, which isn't to blame for another file.
  [/The sound file “(?<name>.+?)” can’t be read/, 'soundFile'],
  [/The video “(?<name>.+?)” can’t be read/, 'sideVideo'],
  [
    // Browsers say only “Failed to fetch” when a file disappears while they read it.
    /moved or deleted|is missing or is no media file|VideoDecoder failure: Failed to fetch/,
    'recordingMissing',
  ],
  [/breaks off at (?<position>[\d.]+) of (?<length>[\d.]+) s/, 'recordingDamaged'],
  [/VideoDecoder failure|VIDEO_DECODE|VIDEO_CODEC/i, 'recordingUnreadable'],
  [/everything has been cut out/, 'nothingLeft'],
  [/Export timed out/, 'stuck'],
  [
    /not supported on this system|H\.264 encoding|Video encoding|encoder path .* is not supported|even output dimensions/i,
    'tooLarge',
  ],
];

function findCause(message: string): { cause: Cause; values: Record<string, string> } {
  for (const [pattern, cause] of CAUSES) {
    const found = pattern.exec(message);
    if (found) return { cause, values: found.groups ?? {} };
  }
  return { cause: 'unfinished', values: {} };
}

/** Whether better encoders or another size could help: they don't bring back a file. */
export function isEncodingFailure(message: string): boolean {
  return ['tooLarge', 'unfinished'].includes(findCause(message).cause);
}

/** What went wrong with an export and what to do now, for people. `recording` is the file's URL or path. */
export function explainFailure(message: string, recording: string): string {
  const { cause, values } = findCause(message);
  return say(`editor.exportFailures.${cause}`, { name: nameMediaFile(recording), ...values });
}
