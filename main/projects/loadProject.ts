/*
 * Opens a project for the window that asked: its file is read, its picture and media are found,
 * and the user is asked about media from the web before the windows get the document. What is
 * current changes only in `makeCurrent`, so a load that throws or is overtaken leaves the open
 * project in place. An unusable file becomes a reply with its message, while other errors go on to
 * the caller.
 */
import { dirname, resolve } from 'node:path';
import type { ProjectLoadResult } from '../../bridge/records/projects';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { isDiskAnswering, UnreachableFolderError } from '../ground/folderReach';
import { moveOutPictures } from '../settings/ownPictures';
import { approveOnlyDocumentFiles } from './approveDocumentFiles';
import { spreadOwnPicture } from './ownPicture';
import { findProjectMedia } from './projectMedia';
import {
  listProjectMedia,
  listRemoteMedia,
  readProjectFile,
  UnusableProjectError,
  validateProjectMedia,
} from './readProjectFile';
import { markNeededRecordings } from './recordingReferences';
import { createRemoteMediaQuestion } from './remoteMedia';
import type { ProjectStores } from './saveProject';

/** `chooser` is the window that asked. */
export type LoadProjectFromPath = (
  path: string,
  chooser: ShellWindow,
) => Promise<ProjectLoadResult>;

export function createProjectLoader(
  context: MainContext,
  { rememberRecentProject, readVersion }: ProjectStores,
): LoadProjectFromPath {
  const { activeMedia, windows } = context;
  const askForRemoteMedia = createRemoteMediaQuestion(context);
  // Kept per window, so that a load cancels only older ones of the same window. A closed window
  // isn't held in memory by its entry.
  const newestLoads = new WeakMap<ShellWindow, symbol>();

  async function load(file: string, chooser: ShellWindow): Promise<ProjectLoadResult> {
    const thisLoad = Symbol(file);
    newestLoads.set(chooser, thisLoad);
    if (!(await isDiskAnswering(dirname(file)))) throw new UnreachableFolderError(dirname(file));
    // Taken before the content is read: a change between the two is then not noted as one that was
    // read.
    const noteVersion = await readVersion(file);
    const stored = await readProjectFile(file);
    await spreadOwnPicture(context, file, stored.editor.wallpaper);
    const wallpaper = moveOutPictures(context.directories, stored.editor.wallpaper);
    const project = await findProjectMedia(
      wallpaper === stored.editor.wallpaper
        ? stored
        : { ...stored, editor: { ...stored.editor, wallpaper } },
      file,
      context,
    );
    const { videoPath, webcamPath } = await validateProjectMedia(project);
    // The question can stay open for long, so whether this load is still the newest is checked
    // after it.
    const remoteMedia = await askForRemoteMedia(file, listRemoteMedia(project), chooser);
    // Another project was opened while this one was read from a slow disk.
    if (newestLoads.get(chooser) !== thisLoad) return { success: false, canceled: true };

    const files = [videoPath, webcamPath, ...listProjectMedia(project)];
    await windows.chooseDocument({
      by: chooser,
      videoPath,
      projectPath: file,
      // May run after the reply was given: while an editor has another project open, the choice
      // waits until it gives that up.
      async makeCurrent() {
        await approveOnlyDocumentFiles(context, files, remoteMedia);
        activeMedia.currentProjectPath = file;
        activeMedia.currentVideoPath = videoPath;
        activeMedia.currentRecordingSession = { videoPath, webcamPath, timeOffsetMs: 0 };
        // An editor that has the project open goes on with the version that it has read itself.
        noteVersion();
      },
    });
    await Promise.all([rememberRecentProject(file), markNeededRecordings(project)]);
    return { success: true, path: file, project };
  }

  return async (path, chooser) => {
    try {
      return await load(resolve(path), chooser);
    } catch (error) {
      if (!(error instanceof UnusableProjectError)) throw error;
      return { success: false, canceled: false, message: error.message };
    }
  };
}
