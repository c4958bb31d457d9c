import { stat } from 'node:fs/promises';
import { deleteFile } from '../../ground/deleteFile';
import { withoutExtension } from '../../ground/recordingFiles';
import { moveExportToDestination as moveFile } from '../../ground/replaceFile';
import type { CapturePlan, PlannedFile } from './capturePlan';

export async function fileSize(path: string): Promise<number | null> {
  const status = await stat(path).catch(() => null);
  return status?.isFile() ? status.size : null;
}

/** A sound may have a file beside it that says when it begins. */
const timingOf = (path: string) => `${path}.json`;

/**
 * Where a file of the recording may lie. The helper may have reported another place for the video
 * than it was told; its sound is then there, too.
 */
function placesOf(file: PlannedFile, { video }: CapturePlan, reported: string | null): string[] {
  const suffix = file.path.slice(withoutExtension(video.path).length);
  const besideReported = reported && withoutExtension(reported) + suffix;
  const places = [file === video ? reported : besideReported, file.writtenTo, file.path];
  return [...new Set(places.filter((place) => place !== null))];
}

async function bringHome(file: PlannedFile, plan: CapturePlan, reported: string | null) {
  for (const place of placesOf(file, plan, reported)) {
    if (!(await fileSize(place))) continue;
    if (place === file.path) return;
    await moveFile(place, file.path);
    if (await fileSize(timingOf(place))) await moveFile(timingOf(place), timingOf(file.path));
    return;
  }
}

/** Puts a recording's files where they belong; a sound that can't be moved stays where it is. */
export async function collectFiles(plan: CapturePlan, reported: string | null): Promise<void> {
  for (const sound of [plan.systemAudio, plan.microphone]) {
    if (!sound) continue;
    await bringHome(sound, plan, reported).catch((error) =>
      console.error('The sound of a recording could not be moved:', error),
    );
  }
  await bringHome(plan.video, plan, reported);
}

export async function removeFile(
  file: PlannedFile,
  plan: CapturePlan,
  reported: string | null = null,
): Promise<void> {
  for (const place of placesOf(file, plan, reported)) {
    await deleteFile(place);
    await deleteFile(timingOf(place));
  }
}

export async function removeFiles(plan: CapturePlan, reported?: string | null): Promise<void> {
  for (const file of [plan.video, plan.systemAudio, plan.microphone]) {
    if (file) await removeFile(file, plan, reported);
  }
}
