/*
 * Lets pages open, read and change the folders for projects and recordings. The recordings folder
 * comes from recordingsFolder, and the projects folder is resolved from the same object, so both
 * follow one setting. Failures mostly go through answerErrors; two requests catch their own,
 * because they have something better to offer than an error.
 */
import { access, constants } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import type { IpcResult } from '../../bridge/records/ipcResult';
import type { ChooseRecordingsDirectoryReply } from '../../bridge/records/projects';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { answerErrors } from '../ground/answerErrors';
import { makeFolder } from '../ground/makeFolder';
import { say } from '../texts/say';
import { resolveProjectsDirectory } from './projectsFolder';

/** The folders of projects and recordings, and the way to show them in the file manager. */
export function registerFolderIpc({ ipc, shell, directories, recordingsFolder }: MainContext) {
  const isDefault = (path: string) => path === directories.defaultRecordings;

  // Closing the dialog is no error: the reply says canceled and names the folder that stays in
  // use.
  async function chooseRecordingsDirectory(
    parent: ShellWindow,
  ): Promise<ChooseRecordingsDirectoryReply> {
    // One that can't be used is a reason to choose another.
    const current = await recordingsFolder
      .resolveRecordingsDirectory()
      .catch(() => directories.defaultRecordings);
    const chosen = await shell.dialogs.chooseFolder({
      title: say('Choose recordings folder'),
      defaultPath: current,
      parent,
    });
    if (!chosen) return { success: false, canceled: true, path: current };
    const path = resolve(chosen);
    // The setting is saved last. If the folder can't be made or written to, this throws first and
    // the old setting stays.
    await makeFolder(path);
    await access(path, constants.W_OK);
    await recordingsFolder.saveRecordingsDirectorySetting(path);
    return { success: true, path, isDefault: isDefault(path) };
  }

  // Falls back to opening the parent folder when the item can't be shown, so "/films/a.mp4" leads
  // to "/films". That still counts as success, with a message that tells the difference.
  async function revealInFolder(path: string): Promise<IpcResult> {
    try {
      await shell.links.showInFolder(path);
      return { success: true };
    } catch (error) {
      console.error(`Error revealing item in folder: ${path}`, error);
      const folder = dirname(path);
      try {
        await shell.links.openFolder(folder);
        return { success: true, message: 'Could not reveal item, but opened directory.' };
      } catch (folderError) {
        console.error(`Error opening directory: ${folder}`, folderError);
        // Reports the first error, about the item that was asked for; the second one is only
        // logged.
        return { success: false, error: String(error) };
      }
    }
  }

  ipc.handle(
    'get-projects-directory',
    answerErrors(async () => ({
      success: true,
      path: await resolveProjectsDirectory(recordingsFolder),
    })),
  );
  ipc.handle(
    'open-projects-directory',
    answerErrors(
      async () => {
        const path = await resolveProjectsDirectory(recordingsFolder);
        await shell.links.openFolder(path);
        return { success: true, path };
      },
      { log: 'Failed to open projects folder:', message: 'Failed to open projects folder.' },
    ),
  );
  ipc.handle(
    'open-recordings-folder',
    answerErrors(
      async () => {
        await shell.links.openFolder(await recordingsFolder.resolveRecordingsDirectory());
        return { success: true };
      },
      { log: 'Failed to open recordings folder:', message: 'Failed to open recordings folder.' },
    ),
  );
  // Even a failure carries a usable path, the default folder, next to the error. That is why it
  // has its own catch instead of answerErrors.
  ipc.handle('get-recordings-directory', async () => {
    try {
      const path = await recordingsFolder.resolveRecordingsDirectory();
      return { success: true, path, isDefault: isDefault(path) };
    } catch (error) {
      const path = directories.defaultRecordings;
      return { success: false, path, isDefault: true, error: String(error) };
    }
  });
  ipc.handle(
    'choose-recordings-directory',
    answerErrors(chooseRecordingsDirectory, {
      log: 'Failed to set recordings folder:',
      message: 'Failed to set recordings folder',
    }),
  );
  // Needs no answerErrors, as revealInFolder turns failures of both attempts into a reply.
  ipc.handle('reveal-in-folder', (_, path) => revealInFolder(path));
}
