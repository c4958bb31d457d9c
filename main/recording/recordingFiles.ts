import { rm } from 'node:fs/promises';
import { extname } from 'node:path';
import { cursorTelemetryFilePath } from '../app/localPaths';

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

/** Deletes a recording with its cursor telemetry and its separate sound; missing ones don't matter. */
export async function deleteRecordingFiles(videoPath: string): Promise<void> {
  const base = withoutExtension(videoPath);
  await rm(videoPath, { force: true });
  await rm(cursorTelemetryFilePath(videoPath), { force: true });
  for (const { system, microphone } of audioSidecarSuffixes) {
    for (const suffix of [system, microphone]) {
      await rm(base + suffix, { force: true }).catch(() => {});
    }
  }
}
