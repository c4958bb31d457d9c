import { readdir, stat } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import type { ProjectLibraryEntry, ProjectLibraryListing } from '../../bridge/records/projects';
import type { MainContext } from '../context';
import { isDiskAway, listAnswering } from '../ground/folderReach';
import { parseJsonText } from '../ground/localPaths';
import { openPlainFile } from '../ground/plainFile';
import { videoPathOf } from './projectEnvelope';
import {
  findNamedFiles,
  findProjectFolder,
  isLocalMedia,
  type NamedFile,
  readNamedFile,
} from './projectMedia';
import { isProjectFilePath, projectNameOfPath, projectThumbnailPath } from './projectPaths';
import { projectsFolderIn } from './projectsFolder';
import { findProjectThumbnail } from './projectThumbnail';

async function listFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isFile()).map(({ name }) => join(folder, name));
}

async function readProjectLibraryEntry(
  path: string,
  projectsDir: string,
  currentProjectPath: string | null,
  listedFiles: ReadonlySet<string>,
): Promise<ProjectLibraryEntry | null> {
  if (!isProjectFilePath(path)) return null;
  const thumbnailPath = projectThumbnailPath(path);
  // Asking for each of a thousand files takes longer than everything else.
  const hasThumbnail = listedFiles.has(path)
    ? listedFiles.has(thumbnailPath)
    : (await findProjectThumbnail(path)) !== null;
  try {
    const status = await stat(path);
    if (!status.isFile()) return null;
    return {
      path,
      name: projectNameOfPath(path),
      updatedAt: status.mtimeMs,
      thumbnailPath: hasThumbnail ? thumbnailPath : null,
      isCurrent: currentProjectPath !== null && resolve(currentProjectPath) === path,
      isInProjectsDirectory: dirname(path) === resolve(projectsDir),
    };
  } catch {
    return null;
  }
}

/** As many as a page shows at first. */
const CHECKED_ENTRIES = 24;
/** How projects name their recordings, which only changes with the project. */
const videos = new Map<string, { updatedAt: number; video: NamedFile | null }>();

const startBytes = 16 * 1024;

/** Null when it can't be told from what stands before the edit, which can be long. */
async function readVideo(projectPath: string): Promise<NamedFile | null> {
  const file = await openPlainFile(projectPath);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(startBytes), 0, startBytes, 0);
    const [head] = buffer.toString('utf8', 0, bytesRead).split(/,\s*"editor"\s*:/, 1);
    const project = parseJsonText(`${head}}`);
    const name = videoPathOf(project);
    return isLocalMedia(name)
      ? readNamedFile(project, name, await findProjectFolder(projectPath))
      : null;
  } finally {
    await file.close();
  }
}

async function markMissingVideos(entries: readonly ProjectLibraryEntry[], context: MainContext) {
  const read = async (entry: ProjectLibraryEntry) => {
    const { path, updatedAt } = entry;
    let known = videos.get(path);
    if (known?.updatedAt !== updatedAt) {
      known = { updatedAt, video: await readVideo(path).catch(() => null) };
      videos.set(path, known);
    }
    return known.video ? [{ entry, video: known.video }] : [];
  };
  const readable = (await Promise.all(entries.map(read))).flat();
  const found = await findNamedFiles(
    readable.map(({ video }) => video),
    context,
  );
  for (const [index, { entry }] of readable.entries())
    if (found[index] === null) entry.isVideoMissing = true;
}

/**
 * Whether a project that wasn't found was deleted. Its disk may as well be away: then its folder is
 * missing, too, or it is the empty place where the disk belongs.
 */
async function isDeleted(path: string): Promise<boolean> {
  const neighbours = await readdir(dirname(path)).catch((): string[] => []);
  return neighbours.length > 0 && !neighbours.includes(basename(path));
}

/** As many recent projects are remembered that lie in a folder where they would be found anyway. */
const rememberedCount = 16;

/**
 * The projects in the projects folder, and recent ones from elsewhere, newest first. Projects that
 * were saved in an earlier recordings folder are listed, too. Any of these folders may be out of reach.
 */
export async function listProjectLibrary(context: MainContext): Promise<ProjectLibraryListing> {
  const { activeMedia, approvedMedia, recordingsFolder, recentProjects } = context;
  const [current, ...earlier] = await recordingsFolder.listKnownDirectories();
  const projectsDir = projectsFolderIn(resolve(current));
  const folders = new Set([projectsDir, ...earlier.map((path) => projectsFolderIn(resolve(path)))]);
  const recent = (await recentProjects.readRecentProjects()).map((path) => resolve(path));
  const answering = await listAnswering([...folders, ...recent.map(dirname)]);
  const inFolders = [...folders].filter((folder) => answering.has(folder)).map(listFiles);
  const files = new Set((await Promise.all(inFolders)).flat());
  const paths = new Set([...files, ...recent.filter((path) => answering.has(dirname(path)))]);
  const found = await Promise.all(
    [...paths].map((path) =>
      readProjectLibraryEntry(path, projectsDir, activeMedia.currentProjectPath, files),
    ),
  );
  const entries = found.filter((entry) => entry !== null).sort((a, b) => b.updatedAt - a.updatedAt);

  const listed = entries.map(({ path }) => path);
  const remembered = listed.filter(
    (path, index) => index < rememberedCount || !folders.has(dirname(path)),
  );
  const lost = recent.filter((path) => !listed.includes(path));
  const areDeleted = await Promise.all(
    lost.map((path) => answering.has(dirname(path)) && isDeleted(path)),
  );
  const outOfReach = lost.filter((_, index) => !areDeleted[index]);
  // A project that was opened while the files were being read stays in the list.
  await recentProjects.changeRecentProjects((now) => [
    ...now.filter((path) => !recent.includes(path)),
    ...remembered,
    ...outOfReach,
  ]);

  await Promise.all([
    markMissingVideos(entries.slice(0, CHECKED_ENTRIES), context),
    // Projects may lie anywhere, and pages show their pictures.
    ...entries.map((entry) => approvedMedia.approveMediaPathWithRealpath(entry.thumbnailPath)),
  ]);
  const isOutOfReach =
    entries.length === 0 &&
    (await Promise.all(outOfReach.map((path) => isDiskAway(dirname(path))))).includes(true);
  return { success: true, projectsDir, entries, isOutOfReach };
}
