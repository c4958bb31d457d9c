/*
 * Replaces the open document with a project, a video or a recording that the user picks, drops or
 * chooses from the library. Both ways of opening run through `replaceDocument`, which pauses
 * autosave, asks about unsaved changes, waits for running saves and only then lets the main
 * process open something. Project files then go to the opener as they are, while media first
 * becomes the source of the session, so that a matching recording can be looked up. Failures end
 * as notifications, and cancelling leaves the document as it is.
 */
import { findBridge } from '../../../../bridge/page';
import type { VideoFilePickResult } from '../../../../bridge/records/captions';
import { say } from '../../../locales/say';
import { fileUrlToPath } from '../../../project/fileUrls';
import { describeError } from '../describeError';
import type { DocumentContext } from '../documentContext';
import { findVideoTrouble } from '../explainUnplayableVideo';
import { type DocumentOpener, recordingToOpen } from './openDocument';
import type { ProjectDialogs } from './projectDialogs';
import type { DocumentSaver } from './saveDocument';
import type { SourceSession } from './sourceSession';

export interface OpenActions {
  handleOpenProjectFromLibrary(path: string): Promise<void>;
  handleImportMediaOrProject(): Promise<void>;
  /** Imports what was just dropped into the page. */
  handleImportDroppedFile(): Promise<void>;
  /** Shows or hides the project browser. */
  handleOpenProjectBrowser(): void;
}

export function createOpenActions(
  { stores, notify }: Pick<DocumentContext, 'stores' | 'notify'>,
  parts: {
    dialogs: ProjectDialogs;
    saver: DocumentSaver;
    opener: DocumentOpener;
    session: SourceSession;
    hasUnsavedChanges(): boolean;
    refreshLibrary(): Promise<void>;
  },
): OpenActions {
  const { dialogs, saver, opener, session, hasUnsavedChanges, refreshLibrary } = parts;
  const { setProjectBrowserOpen } = stores.project.getState();

  const mayReplaceDocument = async (question: string): Promise<boolean> => {
    if (!hasUnsavedChanges()) return true;
    switch (await dialogs.openUnsavedChangesDialog(question)) {
      case 'discard':
        return true;
      case 'save':
        // A save that wasn't completed, for instance because its name dialog was dismissed,
        // answers false and so keeps the present document open.
        return saver.saveProject(false, { isLeaving: true });
      case 'cancel':
        return false;
    }
  };

  /**
   * All saves end before the main process opens another document, and new ones start only
   * afterwards.
   */
  const replaceDocument = async (question: string, replace: () => Promise<void>) => {
    // Paused before the question is asked, so that changes the user may discard aren't written
    // while the dialog is open. The `finally` below resumes it on each way out, cancelling and
    // errors included.
    const resumeAutosave = saver.pauseAutosave();
    try {
      if (!(await mayReplaceDocument(question))) return;
      // The pause holds back new autosaves, but a save that is already running still has to be
      // waited for.
      await saver.settle();
      await replace();
    } catch (error) {
      notify.error(describeError(error));
    } finally {
      resumeAutosave();
    }
  };

  const showLoadedProject = async (project: unknown, path: string | null) => {
    const outcome = await opener.applyLoadedProject(project, path);
    if (outcome === 'refused') notify.error(say('editor.messages.invalidProject'));
    // A superseded opening ends here without a message, because a later one has taken its place.
    if (outcome !== 'opened') return;
    setProjectBrowserOpen(false);
    await refreshLibrary();
    notify.success(
      path
        ? say('editor.messages.projectLoadedFrom', { path })
        : say('editor.messages.projectLoaded'),
    );
  };

  const importFrom = (choose: () => Promise<VideoFilePickResult | undefined>) =>
    replaceDocument(say('editor.project.saveBeforeImporting'), async () => {
      const reply = await choose();
      // A missing reply, as when the bridge has no such method, counts as a failure and is
      // reported. Only an explicit `canceled` stays silent.
      if (!reply?.success) {
        if (!reply?.canceled) notify.error(reply?.message ?? say('editor.messages.importFailed'));
        return;
      }
      if (reply.kind === 'project') {
        await showLoadedProject(reply.project, reply.path ?? null);
        return;
      }
      if (!reply.path) {
        notify.error(say('editor.messages.noMediaSelected'));
        return;
      }
      const sourcePath = fileUrlToPath(reply.path);
      // Has to be finished before the session is read below, which is expected to be the one of
      // this source.
      await session.setSource(sourcePath, { preserveProjectPath: false });
      // The main process knows what else was recorded with it.
      const current = await findBridge().getCurrentRecordingSession?.();
      const found = current?.success ? current.session : null;
      // A session of another video is dropped, and with it its webcam and window title. Either way
      // the source counts as a fresh recording, so zooms can be suggested for a plain video, too.
      const outcome = await opener.openBareSource(
        recordingToOpen(found?.videoPath === sourcePath ? found : { videoPath: sourcePath }),
      );
      if (outcome !== 'opened') return;
      setProjectBrowserOpen(false);
      await refreshLibrary();
      // The player itself tells what is wrong with a video that can't be shown.
      void findVideoTrouble(sourcePath).then((trouble) => {
        // Nobody waits for this check, so autosave resumes without it.
        if (!trouble) notify.success(say('editor.messages.mediaImported'));
      });
    });

  /**
   * Not every desktop keeps clicks from the window behind a dialog. An edit made there would be lost:
   * the question about unsaved changes comes before the dialog, and the chosen file replaces the edit.
   */
  const chooseFile = async () => {
    document.body.inert = true;
    try {
      return await findBridge().openVideoFilePicker?.({ includeProjects: true });
    } finally {
      document.body.inert = false;
    }
  };

  return {
    handleOpenProjectFromLibrary: (path) =>
      replaceDocument(say('editor.project.saveBeforeOpening'), async () => {
        const reply = await findBridge().openProjectFileAtPath?.(path);
        if (reply?.success) await showLoadedProject(reply.project, reply.path ?? null);
        else if (!reply?.canceled)
          notify.error(reply?.message ?? say('editor.messages.projectLoadFailed'));
      }),

    handleImportMediaOrProject: () => importFrom(chooseFile),
    handleImportDroppedFile: () => importFrom(async () => findBridge().openDroppedFile?.()),

    handleOpenProjectBrowser() {
      const isOpening = !stores.project.getState().projectBrowserOpen;
      setProjectBrowserOpen(isOpening);
      if (isOpening) void refreshLibrary();
    },
  };
}
