/** What `isMediaFile` lets through, by FFmpeg's names, and the pictures that the pages draw for it. */
const formats = [
  ...['mov', 'matroska', 'avi', 'flv', 'asf', 'mpegts'],
  ...['wav', 'ogg', 'flac', 'mp3', 'aac', 'png_pipe'],
];

/**
 * The one way to have FFmpeg or FFprobe read a file. Playlists and the like name other files, so a sound
 * that came with a stranger's film could bring the user's own films into an export.
 */
export const inputArgs = (path: string): string[] => [
  ...['-format_whitelist', formats.join(), '-protocol_whitelist', 'file'],
  // FFmpeg would take a file called "concat:one.mp4" for another one.
  ...['-i', `file:${path}`],
];
