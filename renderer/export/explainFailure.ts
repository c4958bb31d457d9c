import { type ExportFailure, findExportFailure } from '../../bridge/exportFailures';
import type { MessageKeyUnder } from '../locales/messages';
import { say } from '../locales/say';
import { nameMediaFile } from '../scene/media/mediaReferences';

type Cause = MessageKeyUnder<'editor.exportFailures'>;

const CAUSES: Readonly<Record<ExportFailure, Cause>> = {
  fullDisk: 'diskFull',
  noRoom: 'diskFull',
  soundFile: 'soundFile',
  sideVideo: 'sideVideo',
  missingMedia: 'recordingMissing',
  foreignSound: 'recordingMissing',
  damagedMedia: 'recordingDamaged',
  nothingLeft: 'nothingLeft',
  stuck: 'stuck',
  unsupported: 'tooLarge',
  oddSize: 'tooLarge',
};

/** The words of the system, the browser and its codecs; the first that fits. */
const FOREIGN_WORDS: readonly [RegExp, Cause][] = [
  [/ENOSPC/, 'diskFull'],
  // Browsers say no more when a file disappears while they read it.
  [/VideoDecoder failure: Failed to fetch/, 'recordingMissing'],
  [/VideoDecoder failure|VIDEO_DECODE|VIDEO_CODEC/i, 'recordingUnreadable'],
  [
    /not supported on this system|H\.264 encoding|Video encoding|encoder path .* is not supported/i,
    'tooLarge',
  ],
];

function findCause(message: string): { cause: Cause; values: Record<string, string> } {
  const own = findExportFailure(message);
  if (own) return { cause: CAUSES[own.failure], values: own.values };
  const foreign = FOREIGN_WORDS.find(([pattern]) => pattern.test(message));
  return { cause: foreign?.[1] ?? 'unfinished', values: {} };
}

/** Whether no encoder takes such pictures. */
export const isTooLarge = (message: string): boolean => findCause(message).cause === 'tooLarge';

/** Whether better encoders or another size could help: they don't bring back a file. */
export function isEncodingFailure(message: string): boolean {
  return ['tooLarge', 'unfinished'].includes(findCause(message).cause);
}

/** What went wrong with an export and what to do now, for people. `recording` is the file's URL or path. */
export function explainFailure(message: string, recording: string): string {
  const { cause, values } = findCause(message);
  return say(`editor.exportFailures.${cause}`, { name: nameMediaFile(recording), ...values });
}
