import { dirname, resolve } from 'node:path';
import type { MainContext } from '../context';
import { listAnswering } from '../ground/folderReach';
import { isJsonObject, type JsonObject } from '../ground/jsonFileStore';
import { normalizeLocalPath } from '../ground/localPaths';
import { listAudioSidecarPaths } from '../ground/recordingFiles';
import { isLocalMedia } from './projectMedia';

type PathList = readonly (string | null | undefined)[];

/** Pages keep looks under these keys; they outlive the document that was open. */
const editorPreferencesKey = 'quillary.editor.preferences';
const editorPresetsKey = 'quillary.editor.presets';

const readObject = (value: unknown): JsonObject => (isJsonObject(value) ? value : {});
const readList = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** Videos that the user chose as backgrounds lie anywhere on his disk. */
function listOwnWallpapers({ appSettings }: Pick<MainContext, 'appSettings'>): string[] {
  const { wallpaper, customWallpapers } = readObject(
    appSettings.readAppSetting(editorPreferencesKey),
  );
  const ofPresets = readList(appSettings.readAppSetting(editorPresetsKey)).map(
    (preset) => readObject(readObject(preset).snapshot).wallpaper,
  );
  return [wallpaper, ...readList(customWallpapers), ...ofPresets].filter(isLocalMedia);
}

/**
 * With the recording's separate sound. The editor asks for that only when another recording is opened,
 * but not when another project of the same one is.
 */
function listWithSound(paths: PathList): string[] {
  return paths
    .map(normalizeLocalPath)
    .filter((path) => path !== null)
    .flatMap((path) => [path, ...listAudioSidecarPaths(path)]);
}

/**
 * Where a disk doesn't answer, links can't be followed. A background from there must not keep any
 * document from being opened.
 */
async function sortByReach(paths: PathList) {
  const files = paths
    .map(normalizeLocalPath)
    .filter((path) => path !== null)
    .map((path) => resolve(path));
  const answering = await listAnswering(files.map(dirname));
  return {
    inReach: files.filter((path) => answering.has(dirname(path))),
    others: files.filter((path) => !answering.has(dirname(path))),
  };
}

/**
 * From now on pages may read the files of the document that is opened, and no other document's. Only
 * what is still made of another one behind it needs those of that one.
 */
export async function approveOnlyDocumentFiles(
  context: MainContext,
  paths: PathList,
  webAddresses: readonly string[] = [],
) {
  const files = [...listWithSound(paths), ...listOwnWallpapers(context)];
  const { hasUnfinishedExport, isCopyingEdit } = context.activeMedia;
  const { inReach, others } = await sortByReach(files);
  await context.approvedMedia.replaceApprovedMediaPaths(inReach, webAddresses, {
    keepsEarlier: hasUnfinishedExport || isCopyingEdit,
  });
  for (const path of others) context.approvedMedia.approveMediaPath(path);
}

/** The open document got more files. */
export async function approveMoreDocumentFiles(context: MainContext, paths: PathList) {
  const { inReach, others } = await sortByReach([...paths, ...listOwnWallpapers(context)]);
  for (const path of inReach) await context.approvedMedia.approveMediaPathWithRealpath(path);
  for (const path of others) context.approvedMedia.approveMediaPath(path);
}
