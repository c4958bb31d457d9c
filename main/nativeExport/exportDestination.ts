import { stat } from 'node:fs/promises';
import { basename, dirname, join, parse } from 'node:path';
import type { CaptionSidecarPayload } from '../../bridge/records/nativeExport';
import { exists, normalizeLocalPath } from '../ground/localPaths';

/** "Film.mp4", or "Film (2).mp4" beside another film of that name. */
export async function findFreePath(path: string): Promise<string> {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let number = 2; await exists(free); number++) free = join(dir, `${name} (${number})${ext}`);
  return free;
}

const lookAt = (path: string) => stat(path, { bigint: true }).catch(() => null);

/** Whether the edit reads from the file that an export would replace, whatever links lead to it. */
export async function isPartOfEdit(destination: string, sourcePaths: unknown): Promise<boolean> {
  const replaced = await lookAt(destination);
  if (!replaced || !Array.isArray(sourcePaths)) return false;
  const paths = sourcePaths.map(normalizeLocalPath).filter((path) => path !== null);
  const sources = await Promise.all(paths.map(lookAt));
  return sources.some((source) => source?.ino === replaced.ino && source.dev === replaced.dev);
}

/** The caption files of an export are written within this time of its video. */
const togetherMs = 60_000n;

/**
 * Lists caption files beside a video that didn't come with it. The user has made them, so they must
 * not be replaced.
 */
async function findForeignCaptions(videoPath: string, extensions: readonly string[]) {
  const base = join(dirname(videoPath), parse(videoPath).name);
  const video = await lookAt(videoPath);
  const foreign = await Promise.all(
    extensions.map(async (extension) => {
      const captions = await lookAt(base + extension);
      if (!captions?.isFile()) return null;
      const age = video ? captions.mtimeMs - video.mtimeMs : togetherMs;
      return age > -togetherMs && age < togetherMs ? null : base + extension;
    }),
  );
  return foreign.filter((path) => path !== null);
}

/**
 * The name for the captions of a video, without an extension. It differs from the names of captions
 * that the user has made.
 */
export async function chooseCaptionsName(
  videoPath: string,
  { format }: CaptionSidecarPayload,
  mayReplace: (fileName: string) => Promise<boolean>,
): Promise<string> {
  const extensions = format === 'both' ? ['.srt', '.vtt'] : [`.${format}`];
  const base = join(dirname(videoPath), parse(videoPath).name);
  for (const path of await findForeignCaptions(videoPath, extensions)) {
    if (!(await mayReplace(basename(path)))) return `${base}.quillary`;
  }
  return base;
}
