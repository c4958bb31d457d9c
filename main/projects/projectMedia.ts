import { dirname } from 'node:path';
import type { MainContext } from '../context';
import { existsInReach } from '../ground/folderReach';
import { isJsonObject, type JsonObject } from '../ground/jsonFileStore';
import { normalizeLocalPath, realpathOrNull } from '../ground/localPaths';
import { findMovedFile, mayComeBack } from '../ground/movedFiles';

/** Where an edit names files, besides its background. Earlier versions wrote `audioTracks`. */
const mediaFields = {
  webcam: 'sourcePath',
  audioRegions: 'audioPath',
  audioTracks: 'sourcePath',
};

type Rename = (name: string) => string;

function renameIn(value: unknown, field: string, rename: Rename): unknown {
  if (Array.isArray(value)) return value.map((entry) => renameIn(entry, field, rename));
  if (!isJsonObject(value)) return value;
  const name = value[field];
  return typeof name === 'string' ? { ...value, [field]: rename(name) } : value;
}

/** The same project with other names for its recording and for all else that it shows or plays. */
export function renameProjectMedia<T>(project: T, rename: Rename): T {
  const renamed = renameIn(project, 'videoPath', rename);
  if (!isJsonObject(renamed) || !isJsonObject(renamed.editor)) return renamed as T;
  const editor = { ...(renameIn(renamed.editor, 'wallpaper', rename) as JsonObject) };
  for (const [key, field] of Object.entries(mediaFields)) {
    if (key in editor) editor[key] = renameIn(editor[key], field, rename);
  }
  return { ...renamed, editor } as T;
}

/** Everything that a project shows or plays, as it stands there: paths, web addresses, colours. */
export function listMediaNames(project: unknown): string[] {
  const names: string[] = [];
  renameProjectMedia(project, (name) => {
    names.push(name);
    return name;
  });
  return names;
}

/** False for colours, for what lies in the web, and for the backgrounds that the program brings along. */
export function isLocalMedia(name: unknown): name is string {
  const path = normalizeLocalPath(name);
  return path !== null && /^(\/|\\\\|[a-z]:[\\/])/i.test(path) && !path.startsWith('/wallpapers/');
}

type Folders = Pick<MainContext, 'recordingsFolder' | 'directories'>;

/** The folders that what a project names has usually been moved to together with it. */
async function listFoldersNear(projectPath: string, { recordingsFolder, directories }: Folders) {
  const real = (await realpathOrNull(projectPath)) ?? projectPath;
  const own = [dirname(projectPath), dirname(real)];
  const recordings = await recordingsFolder.listKnownDirectories();
  return [...own, ...own.map(dirname), ...recordings, directories.userData];
}

/**
 * Where a file lies that a project names: there, or as it did before both were moved. Null when it is
 * gone.
 */
export async function findProjectFile(
  file: string,
  projectPath: string,
  folders: Folders,
): Promise<string | null> {
  if (await existsInReach(file)) return file;
  return findMovedFile(file, await listFoldersNear(projectPath, folders));
}

/** A project as the editor gets it, and what has to be known when it is saved. */
interface FoundProject<T> {
  project: T;
  /**
   * By the path of what was taken instead, how the project names a file that may only be away with its
   * disk. Saving keeps these names, so that the file is found again.
   */
  awayNames: ReadonlyMap<string, string>;
}

/** Puts in place of every file that was moved the one that is meant now. */
export async function findProjectMedia<T>(
  project: T,
  projectPath: string,
  folders: Folders,
): Promise<FoundProject<T>> {
  const found = new Map<string, string>();
  const awayNames = new Map<string, string>();
  const find = async (name: string) => {
    const file = normalizeLocalPath(name)!;
    const present = await findProjectFile(file, projectPath, folders);
    if (present === null || present === file) return;
    found.set(name, present);
    // The program makes that folder anew when all recordings were moved out of it.
    if (await mayComeBack(file, folders.directories.defaultRecordings))
      awayNames.set(present, name);
  };
  await Promise.all([...new Set(listMediaNames(project).filter(isLocalMedia))].map(find));
  return {
    project:
      found.size === 0 ? project : renameProjectMedia(project, (name) => found.get(name) ?? name),
    awayNames,
  };
}
