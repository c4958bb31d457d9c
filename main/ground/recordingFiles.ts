import { basename, extname } from 'node:path';
import { deleteFile } from './deleteFile';
import { cursorTelemetryFilePath, realpathOrNull } from './localPaths';

/** What the program itself records. A video that the user called "recording-holiday" is the user's own. */
const recordingName = /^recording-(\d+)(-webcam)?\.(mp4|mov|webm)$/i;

export const isOwnRecording = (path: string) => recordingName.test(basename(path));

/**
 * Pages name files freely: what they add to a recording, or have sent of it, must belong to one that
 * is there.
 */
export async function requireOwnRecording(path: unknown): Promise<string> {
  const file = typeof path === 'string' ? await realpathOrNull(path) : null;
  if (file === null || !isOwnRecording(file)) throw new Error(`This is no recording: ${path}`);
  return path as string;
}

/** The number that all files of a recording share; null unless this is the bare name of one. */
export function readRecordingNumber(fileName: string): string | null {
  return recordingName.exec(fileName)?.[1] ?? null;
}

/** Ends the name of a recording while it is made. */
export const unfinishedSuffix = '.part';

/** Ends the name of a recording that the user has thrown away, as long as he can still get it back. */
export const thrownAwaySuffix = '.thrown';

/** Lies beside a recording while it is made, with the pointer's way so far. */
export const cursorJournalSuffix = '.cursor.part';

/** Lies beside a recording that a saved project needs, wherever that project has got to. */
export const neededMarkPath = (path: string) => `${path}.keep`;

/** The webcam's picture only accompanies a recording. */
export function isWebcamFile(path: string): boolean {
  return withoutExtension(basename(path)).endsWith('-webcam');
}

/** How the files with a recording's separate sound are named after it; "mac" ones come first. */
export const audioSidecarSuffixes = [
  { platform: 'mac', system: '.system.m4a', microphone: '.mic.m4a' },
  { platform: 'win', system: '.system.wav', microphone: '.mic.wav' },
  // Only earlier versions wrote these.
  { platform: 'mac', system: '.system.webm', microphone: '.mic.webm' },
] as const;

export function withoutExtension(path: string): string {
  const extension = extname(path);
  return extension === '' ? path : path.slice(0, -extension.length);
}

/** Where a recording's separate sound may lie. */
export function listAudioSidecarPaths(videoPath: string): string[] {
  const base = withoutExtension(videoPath);
  return audioSidecarSuffixes.flatMap(({ system, microphone }) => [
    base + system,
    base + microphone,
  ]);
}

/** Names the webcam's picture that belongs to a recording. */
export const recordingSessionSidecarPath = (videoPath: string) =>
  `${withoutExtension(videoPath)}.quillary-session.json`;

/** Holds the title of the window that was recorded. */
export const windowTitlePath = (videoPath: string) => `${withoutExtension(videoPath)}.title.txt`;

/** Deletes a recording with all that was stored beside it; missing files don't matter. */
export async function deleteRecordingFiles(videoPath: string): Promise<void> {
  await deleteFile(videoPath);
  await deleteFile(cursorTelemetryFilePath(videoPath));
  await deleteFile(neededMarkPath(videoPath));
  await deleteFile(recordingSessionSidecarPath(videoPath));
  await deleteFile(windowTitlePath(videoPath));
  await deleteFile(videoPath + cursorJournalSuffix);
  for (const path of listAudioSidecarPaths(videoPath)) await deleteFile(path).catch(() => {});
}
