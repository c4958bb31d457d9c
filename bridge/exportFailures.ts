/** A text of the program's dialogs, too. */
export const fullDiskAdvice = 'The disk is full. Free some space and try again.';

/**
 * What our own code says when an export can't go on. On its way through threads and processes only the
 * text of a failure stays, so the advice to the user is found by these words: each is written here alone.
 */
const words = {
  fullDisk: fullDiskAdvice,
  noRoom: 'There is no room left for the frames of the video',
  soundFile: 'The sound file “{{name}}” can’t be read',
  sideVideo: 'The video “{{name}}” can’t be read',
  missingMedia: 'The file can’t be opened. It may have been moved or deleted.',
  foreignSound: 'is missing or is no media file of this project',
  damagedMedia: 'The file is damaged: it breaks off at {{position}} of {{length}} s',
  nothingLeft: 'There is nothing to export: everything has been cut out of the recording.',
  stuck: 'Export timed out',
  unsupported: 'Video encoding not supported on this system.',
  oddSize: 'export requires even output dimensions',
} as const;

export type ExportFailure = keyof typeof words;

export function describeExportFailure(
  failure: ExportFailure,
  values: Record<string, string> = {},
): string {
  return words[failure].replace(/\{\{(\w+)\}\}/g, (_, name: string) => values[name] ?? '');
}

const patterns = Object.entries(words).map(([failure, text]) => {
  const literal = text.replace(/[.*+?^$()|[\]\\]/g, '\\$&');
  const pattern = new RegExp(literal.replace(/\{\{(\w+)\}\}/g, '(?<$1>.+?)'));
  return [failure as ExportFailure, pattern] as const;
});

/** The first of our own failures that a message tells of, with more around it; null without one. */
export function findExportFailure(
  message: string,
): { failure: ExportFailure; values: Record<string, string> } | null {
  for (const [failure, pattern] of patterns) {
    const found = pattern.exec(message);
    if (found) return { failure, values: { ...found.groups } };
  }
  return null;
}
