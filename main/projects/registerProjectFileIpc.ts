/*
 * Connects the pages' requests to save, open and list projects with the functions that do the
 * work, and registers the folder and current media requests along with them. One stores object,
 * made of the file writer and the recent projects, is shared by the loader and both ways of
 * saving. The loader is also returned, so the main process opens projects by the same path as the
 * pages.
 */
import type { MainContext } from '../context';
import { answerErrors } from '../ground/answerErrors';
import { say } from '../texts/say';
import { createProjectLoader, type LoadProjectFromPath } from './loadProject';
import { createProjectFileWriter } from './projectFileWriter';
import { listProjectLibrary } from './projectLibrary';
import { isProjectFilePath } from './projectPaths';
import { findFolderForProject } from './projectsFolder';
import { registerCurrentMediaIpc } from './registerCurrentMediaIpc';
import { registerFolderIpc } from './registerFolderIpc';
import { saveNamedProject } from './saveNamedProject';
import { saveProject } from './saveProject';

/** What other parts of the main process may do with project files. */
interface ProjectFiles {
  isProjectFilePath(path: string): boolean;
  loadProjectFromPath: LoadProjectFromPath;
}

/** Everything pages can do with projects, recordings on disk and the current video. */
export function registerProjectFileIpc(context: MainContext): ProjectFiles {
  const { ipc, shell, activeMedia, windows, recentProjects } = context;
  // Spreading copies own properties only, so both parts must be plain objects of functions;
  // methods on a class prototype would be lost. Where names collide, recentProjects wins.
  const stores = { ...createProjectFileWriter(shell.platform), ...recentProjects };
  const loadProjectFromPath = createProjectLoader(context, stores);

  // Both ways of saving show the page the same message and differ only in the log.
  const onSaveError = (log: string) => ({ log, message: 'Failed to save project file' }) as const;
  ipc.handle(
    'save-project-file',
    answerErrors(
      (parent, project, suggestedName, existingPath, thumbnail) =>
        saveProject(context, stores, { project, suggestedName, existingPath, thumbnail, parent }),
      onSaveError('Failed to save project file:'),
    ),
  );
  ipc.handle(
    'save-project-file-named',
    answerErrors(
      (_, project, name, thumbnail, mode) =>
        saveNamedProject(context, stores, { project, name, thumbnail, mode }),
      onSaveError('Failed to save named project file:'),
    ),
  );

  ipc.handle(
    'load-project-file',
    answerErrors(
      async (sender) => {
        const path = await shell.dialogs.openFile({
          title: say('Open Quillary Project'),
          defaultPath: await findFolderForProject(context),
          filters: [
            { name: say('Quillary Project'), extensions: ['quillary'] },
            { name: 'JSON', extensions: ['json'] },
            { name: say('All Files'), extensions: ['*'] },
          ],
          parent: sender,
        });
        // Null means the dialog was closed, which is answered as canceled and not as a failure.
        return path === null
          ? { success: false, canceled: true, message: 'Open project canceled' }
          : loadProjectFromPath(path, sender);
      },
      { log: 'Failed to load project file:', message: 'Failed to load project file' },
    ),
  );
  // The path comes from activeMedia and not from the page, so this reloads whatever project was
  // last made current.
  ipc.handle(
    'load-current-project-file',
    answerErrors(
      async (sender) =>
        activeMedia.currentProjectPath === null
          ? { success: false, message: 'No active project' }
          : loadProjectFromPath(activeMedia.currentProjectPath, sender),
      {
        log: 'Failed to load current project file:',
        message: 'Failed to load current project file',
      },
    ),
  );
  ipc.handle(
    'open-project-file-at-path',
    answerErrors(
      (sender, path) => {
        // It opens the editor afterwards, and the user may first be asked about media from the web.
        windows.keepHud(sender);
        return loadProjectFromPath(path, sender);
      },
      { log: 'Failed to open project file at path:', message: 'Failed to open project file' },
    ),
  );
  // A failure keeps the shape of a listing, with no folder and no entries, so the page can still
  // show an empty library.
  ipc.handle('list-project-files', async () => {
    try {
      // The await matters: without it a rejected listing would leave this function past the catch.
      return await listProjectLibrary(context);
    } catch (error) {
      return { success: false, projectsDir: null, entries: [], error: String(error) };
    }
  });

  registerFolderIpc(context);
  registerCurrentMediaIpc(context);
  return { isProjectFilePath, loadProjectFromPath };
}
