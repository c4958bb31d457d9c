/*
 * Saves finished exports over three channels: one moves a temp file that was streamed to disk, two
 * write bytes that a page sends. They share one sequence, which finds the destination, settles the
 * captions' name, puts the film there, writes the captions and approves the film for later
 * reading. The destination comes from a dialog or, under narrow conditions, from the page.
 * Failures in that sequence become a result for the page, and a temp file stays registered until
 * its move has succeeded, so saving can be tried again.
 */
import { access, utimes } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import {
  EXPORT_FORMATS,
  type ExportFormat,
  type ExportSaveResult,
} from '../../bridge/records/nativeExport';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { addMissingExtension } from '../ground/addMissingExtension';
import { describeFileFailure } from '../ground/fileFailures';
import { proxiesFolderIn } from '../ground/proxiesFolder';
import { withoutExtension } from '../ground/recordingFiles';
import { moveExportToDestination, removePartialExports, writeInPlace } from '../ground/replaceFile';
import { sanitizeProjectName } from '../projects/projectPaths';
import { type DesktopText, say } from '../texts/say';
import { isUnattendedExport } from '../windows/editor/editorWindowQuery';
import { normalizeCaptionSidecar, writeCaptionSidecars } from './captionFiles';
import { chooseCaptionsName, findFreePath, isPartOfEdit } from './exportDestination';
import { inMemorySaveLimitError } from './inMemorySaveLimit';
import type { ManagedExportTemps } from './managedExportTemps';

/**
 * Keyed by format, so a format added to the type without its texts here fails to compile.
 */
const dialogs: Record<ExportFormat, Record<'title' | 'filter', DesktopText>> = {
  mp4: { title: 'Save Exported Video', filter: 'MP4 Video' },
  gif: { title: 'Save Exported GIF', filter: 'GIF Image' },
};

/** The last step of every export: the finished file goes where the user wants it. */
export function registerExportSaveIpc(
  { ipc, shell, directories, approvedMedia }: MainContext,
  temps: ManagedExportTemps,
) {
  async function askForDestination(
    parent: ShellWindow,
    fileName: string,
    sourcePaths: unknown,
  ): Promise<string | null> {
    const asked = fileName.toLowerCase();
    // "export-1.GIF" gives "gif" because the name was put in lower case first; a name with no
    // known ending is treated as a video.
    const format = EXPORT_FORMATS.find((known) => asked.endsWith(`.${known}`)) ?? 'mp4';
    const title = say(dialogs[format].title);
    // The window may be gone by the time the export ends; the dialog then appears without a
    // parent.
    const owner = parent.isDestroyed() ? null : parent;
    // A name of which nothing usable remains is replaced. The extension is taken off for the
    // cleaning and put back in its original spelling.
    const name = sanitizeProjectName(withoutExtension(fileName)) ?? 'Quillary';
    const suggested = join(shell.app.getFolder('downloads'), name + extname(fileName));
    const chosen = await shell.dialogs.saveFile({
      title,
      defaultPath: await findFreePath(suggested),
      filters: [{ name: say(dialogs[format].filter), extensions: [format] }],
      parent: owner,
      isUnexpected: true,
    });
    if (!chosen) return null;
    const named = { title, extension: `.${format}` };
    // A typed "film" becomes "film.gif", a name the save dialog hasn't checked, so the user may be
    // asked about an existing file here. Declining gives null, which save reports as canceled.
    const path = await addMissingExtension(shell.dialogs, chosen, named);
    if (path === null || !(await isPartOfEdit(path, sourcePaths))) return path;
    await shell.dialogs.showMessageBox({
      kind: 'warning',
      title,
      message: say('“{{name}}” is part of this edit. Choose another name.', {
        name: basename(path),
      }),
      buttons: [say('OK')],
      parent: owner,
    });
    // Starts over with a new dialog, so the loop ends when the user picks a file outside the edit
    // or dismisses it.
    return askForDestination(parent, fileName, sourcePaths);
  }

  /**
   * A page could have any file replaced by naming it. So it names a destination only where no user can be
   * asked, and for the small copies that go to the online service.
   */
  async function chooseInAdvance(path: string, sourcePaths: unknown): Promise<string> {
    // Resolved before its folder is compared, so ".." can't make a path look like a copy:
    // "proxies/../film.mp4" has the folder above as its parent. A file in a subfolder of the
    // proxies folder doesn't count either.
    const destination = resolve(path);
    const isProxy = dirname(destination) === proxiesFolderIn(directories.userData);
    if (!isProxy && !isUnattendedExport(shell.env)) {
      throw new Error(`Only the user chooses where a film is saved, not a page: ${destination}`);
    }
    // Holds for unattended exports and copies too. The error ends up in save, which turns it into
    // a failed result.
    if (await isPartOfEdit(destination, sourcePaths)) {
      throw new Error(`The edit reads from this file: ${destination}`);
    }
    return destination;
  }

  /** With a destination that was chosen in advance, there is no user to ask. */
  const mayReplaceCaptions = (parent: ShellWindow | null) => async (name: string) => {
    // The window can close while the save dialog is open; existing captions then stay.
    if (!parent || parent.isDestroyed()) return false;
    // Default and cancel both point to "Keep Both", so pressing Enter or dismissing the box keeps
    // the old file. Only "Replace", button 0, allows replacing.
    const answer = await shell.dialogs.showMessageBox({
      kind: 'warning',
      title: say('Captions'),
      message: say('“{{name}}” already exists. Do you want to replace it?', { name }),
      buttons: [say('Replace'), say('Keep Both')],
      defaultId: 1,
      cancelId: 1,
      parent,
    });
    return answer === 0;
  };

  /** Without a destination the user has dismissed the dialog. */
  async function save(
    failure: DesktopText,
    findDestination: () => Promise<string | null>,
    { captions: asked, parent }: { captions: unknown; parent: ShellWindow | null },
    put: (destination: string) => Promise<void>,
  ): Promise<ExportSaveResult> {
    try {
      const path = await findDestination();
      if (path === null) return { success: false, canceled: true, message: 'Export canceled' };
      const captions = normalizeCaptionSidecar(asked);
      // Must come before put. An earlier film may still stand at this path, and its time shows
      // whether the captions beside it were written with it. Any question to the user is also
      // answered before a file changes.
      const base =
        captions && (await chooseCaptionsName(path, captions, mayReplaceCaptions(parent)));
      await put(path);
      // The assertion on base holds because it was computed above whenever there are captions.
      // Captions that fail to be written turn the message, not the success.
      const hasCaptions = !captions || (await writeCaptionSidecars(base!, captions));
      // Follows the writing because a real path can only be found for a file that exists.
      await approvedMedia.approveMediaPathWithRealpath(path);
      const saved = { success: true, path, canceled: false } as const;
      const message = 'Video exported successfully';
      return hasCaptions
        ? { ...saved, message }
        : {
            ...saved,
            message: `${message} Captions could not be saved alongside the video.`,
            lacksCaptions: true,
          };
    } catch (error) {
      console.error(`${failure}:`, error);
      return {
        success: false,
        canceled: false,
        message: describeFileFailure(failure, error),
        error: String(error),
      };
    }
  }

  ipc.handle('finalize-exported-video', async (sender, payload) => {
    const { tempPath, fileName, outputPath, captionSidecar, sourcePaths } = payload ?? {};
    // The payload comes from a page, so its declared types are checked at run time; a payload that
    // is absent altogether fails here too.
    if (typeof tempPath !== 'string' || typeof fileName !== 'string') {
      return { success: false, error: 'Invalid finalize-exported-video payload' };
    }
    // Comes before the look at the disk, so a page can't use the answers to find out which other
    // files exist.
    if (!temps.isManagedExportTemp(tempPath)) {
      return { success: false, error: 'Temp path is not an app-managed export temp' };
    }
    try {
      await access(tempPath);
    } catch {
      return { success: false, error: `Exported video temp file is missing: ${tempPath}` };
    }
    // outputPath decides both how the destination is found and whether there is a parent. A
    // destination named in advance thus never leads to a question about captions.
    return save(
      'Failed to save exported video',
      () =>
        outputPath
          ? chooseInAdvance(outputPath, sourcePaths)
          : askForDestination(sender, fileName, sourcePaths),
      { captions: captionSidecar, parent: outputPath ? null : sender },
      async (destination) => {
        await moveExportToDestination(tempPath, destination);
        // The dialog may have been open for long. The video gets the present time, because its time
        // shows which captions were written with it.
        await utimes(destination, new Date(), new Date()).catch(() => undefined);
        // Last on purpose: if the move throws, the temp file stays registered and the page can
        // finalize it again.
        temps.unregisterManagedExportTemp(tempPath);
      },
    );
  });

  ipc.handle('save-exported-video', async (sender, data, fileName, captions, sourcePaths) => {
    // Checked before the dialog, so nobody picks a place for a film that is then refused for its
    // size.
    const tooLarge = inMemorySaveLimitError(data);
    if (tooLarge) return { success: false, message: tooLarge, error: tooLarge };
    return save(
      'Failed to save exported video',
      () => askForDestination(sender, fileName, sourcePaths),
      { captions, parent: sender },
      (destination) => writeInPlace(destination, data),
    );
  });

  ipc.handle('write-exported-video-to-path', async (_, data, path, captions, sourcePaths) => {
    const tooLarge = inMemorySaveLimitError(data);
    if (tooLarge) return { success: false, message: tooLarge, error: tooLarge, canceled: false };
    return save(
      'Failed to write exported video',
      () => chooseInAdvance(path, sourcePaths),
      { captions, parent: null },
      (destination) => writeInPlace(destination, data),
    );
  });

  // Copies that a quit interrupts would otherwise stay beside their destinations.
  shell.app.onQuitCleanup(removePartialExports);
}
