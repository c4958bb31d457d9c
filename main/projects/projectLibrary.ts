import { readdir, stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { ProjectLibraryEntry, ProjectLibraryListing } from '../../bridge/records/projects';
import type { MainContext } from '../app/context';
import { isProjectFilePath, projectNameOfPath } from './projectPaths';
import { resolveProjectsDirectory } from './projectsFolder';
import { findProjectThumbnail } from './projectThumbnail';
import type { RecentProjects } from './recentProjects';

async function listProjectFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries
    .filter((entry) => entry.isFile() && isProjectFilePath(entry.name))
    .map(({ name }) => join(folder, name));
}

async function readProjectLibraryEntry(
  path: string,
  projectsDir: string,
  currentProjectPath: string | null,
): Promise<ProjectLibraryEntry | null> {
  if (!isProjectFilePath(path)) return null;
  try {
    const status = await stat(path);
    if (!status.isFile()) return null;
    return {
      path,
      name: projectNameOfPath(path),
      updatedAt: status.mtimeMs,
      thumbnailPath: await findProjectThumbnail(path),
      isCurrent: currentProjectPath !== null && resolve(currentProjectPath) === path,
      isInProjectsDirectory: dirname(path) === resolve(projectsDir),
    };
  } catch {
    return null;
  }
}

/** The projects of the projects folder and the recent ones from elsewhere, newest first. */
export async function listProjectLibrary(
  { activeMedia, recordingsFolder }: MainContext,
  { readRecentProjects, changeRecentProjects }: RecentProjects,
): Promise<ProjectLibraryListing> {
  const projectsDir = await resolveProjectsDirectory(recordingsFolder);
  const recent = await readRecentProjects();
  const paths = new Set(
    [...(await listProjectFiles(projectsDir)), ...recent].map((path) => resolve(path)),
  );
  const found = await Promise.all(
    [...paths].map((path) =>
      readProjectLibraryEntry(path, projectsDir, activeMedia.currentProjectPath),
    ),
  );
  const entries = found.filter((entry) => entry !== null).sort((a, b) => b.updatedAt - a.updatedAt);
  const listed = entries.map(({ path }) => path);
  // A project that was opened while the files were being read stays in the list.
  await changeRecentProjects((now) => [...now.filter((path) => !recent.includes(path)), ...listed]);
  return { success: true, projectsDir, entries };
}
