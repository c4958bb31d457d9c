import { findBridge } from '../../../../bridge/page';
import type { ProjectSaveMode, ProjectSaveResult } from '../../../../bridge/records/projects';
import { say } from '../../../locales/say';
import { getBaseName } from '../../../project/fileNames';
import type { ProjectFile } from '../../../project/projectFile';
import { createProjectFile } from '../../../project/projectFile';
import { describeError } from '../describeError';
import type { DocumentContext } from '../documentContext';
import { toStoredProject } from '../toStoredProject';
import type { ProjectDialogs } from './projectDialogs';

interface SaveOptions {
  /** An autosave asks no questions, and reports only failures. */
  isAutosave?: boolean;
  /** The document is about to be closed: its thumbnail has to be drawn before. */
  isLeaving?: boolean;
}

export interface DocumentSaver {
  /** Resolves to whether the project was written. */
  saveProject(forceDialog?: boolean, options?: SaveOptions): Promise<boolean>;
  /**
   * The mode "copy" doesn't wait for other saves, because the save that has opened the dialog waits
   * for this one.
   */
  saveNamedProject(name: string, mode: ProjectSaveMode): Promise<boolean>;
  /** Starts, restarts or ends the autosave timer after a change. */
  scheduleAutosave(): void;
  /**
   * While the user is asked whether to keep the changes, and until another document is open: no
   * autosave starts before the returned function is called.
   */
  pauseAutosave(): () => void;
  /** Waits for running saves. */
  settle(): Promise<void>;
  dispose(): void;
}

const AUTOSAVE_DELAY_MS = 1000;
/** After one that failed: the disk may have room again, or be plugged in. */
const AUTOSAVE_RETRY_MS = 10_000;
const AUTOSAVE_FAILURE_TOAST_ID = 'autosave-failure';

/** A document as it was when its save was asked for. */
interface Version {
  documentId: number;
  snapshot: ProjectFile | null;
  path: string | null;
}

export function createDocumentSaver(
  context: DocumentContext,
  dialogs: ProjectDialogs,
  {
    captureThumbnail,
    refreshLibrary,
    hasUnsavedChanges,
  }: {
    captureThumbnail(): Promise<string | null>;
    refreshLibrary(): Promise<void>;
    hasUnsavedChanges(): boolean;
  },
): DocumentSaver {
  const { stores, notify, readSnapshot, getDocumentId } = context;
  const { project } = stores;
  let lastSave: Promise<unknown> = Promise.resolve();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let timedSnapshot: ProjectFile | null = null;
  let pauses = 0;
  let question: Promise<boolean> | null = null;
  let thumbnailWork = Promise.resolve();
  let thumbnailsAsked = 0;

  const stopTimer = () => {
    clearTimeout(timer);
    timer = undefined;
    timedSnapshot = null;
  };

  const takeVersion = (): Version => ({
    documentId: getDocumentId(),
    snapshot: readSnapshot(),
    path: project.getState().currentProjectPath,
  });

  /**
   * Runs one save after another, in the order of the calls. After a failure the next save still
   * runs.
   */
  const enqueue = <Result>(save: () => Promise<Result>): Promise<Result> => {
    const result = lastSave.then(save);
    lastSave = result.catch(() => {});
    return result;
  };

  /**
   * Drawing the thumbnail takes a while, so the project is written first and the save doesn't wait
   * for the picture.
   */
  const drawAndStore = async (documentId: number) => {
    const thumbnail = await captureThumbnail();
    if (!thumbnail) return;
    await enqueue(async () => {
      const { currentProjectPath: path, lastSavedSnapshot: saved } = project.getState();
      if (documentId !== getDocumentId() || path === null || !saved) return;
      await findBridge().saveProjectFile?.(
        toStoredProject(saved),
        getBaseName(saved.videoPath),
        path,
        thumbnail,
      );
      await refreshLibrary();
    });
  };
  /** One at a time, since each moves the preview for a moment; of those that wait, only the last. */
  const addThumbnail = (documentId: number) => {
    thumbnailsAsked++;
    const number = thumbnailsAsked;
    thumbnailWork = thumbnailWork
      .then(() => (number === thumbnailsAsked ? drawAndStore(documentId) : undefined))
      .catch(() => {});
  };

  const tellFailure = (message: string, isAutosave = false) => {
    if (!isAutosave) notify.error(message);
    else {
      notify.error(say('editor.project.autosaveFailed'), {
        id: AUTOSAVE_FAILURE_TOAST_ID,
        description: message,
        duration: Number.POSITIVE_INFINITY,
      });
    }
  };

  const finish = async (
    { documentId, snapshot }: Version & { snapshot: ProjectFile },
    reply: ProjectSaveResult,
    { isAutosave }: SaveOptions,
  ): Promise<boolean> => {
    if (!reply.success) {
      if (reply.canceled) notify.info(say('editor.messages.saveCanceled'));
      else tellFailure(reply.message ?? say('editor.messages.saveFailed'), isAutosave);
      return false;
    }
    notify.dismiss?.(AUTOSAVE_FAILURE_TOAST_ID);
    if (reply.otherVersion !== undefined) {
      notify.warning(say('editor.project.changedElsewhere'), {
        description: say('editor.project.otherVersionKept', {
          name: getBaseName(reply.otherVersion),
        }),
        duration: Number.POSITIVE_INFINITY,
        closeButton: true,
      });
    }
    // Another document may have been opened meanwhile, to which this answer doesn't apply.
    if (documentId === getDocumentId()) {
      project.setState(({ currentProjectPath }) => ({
        currentProjectPath: reply.path ?? currentProjectPath,
        lastSavedSnapshot: createProjectFile(
          snapshot.videoPath,
          snapshot.editor,
          reply.projectId ?? snapshot.projectId,
        ),
      }));
    }
    if (isAutosave) return true;
    await refreshLibrary();
    notify.success(
      reply.path
        ? say('editor.messages.projectSavedTo', { path: reply.path })
        : say('editor.messages.projectSaved'),
    );
    return true;
  };

  const write = async (version: Version, forceDialog: boolean, options: SaveOptions) => {
    const { isAutosave = false } = options;
    const { documentId } = version;
    if (!version.snapshot) {
      notify.error(say('editor.messages.noVideo'));
      return false;
    }
    try {
      const { videoPath, editor, projectId } = version.snapshot;
      const suggestedName = getBaseName(videoPath) || `project-${Date.now()}`;
      // A save dialog may have given the document a file, and an id, since this save was asked for.
      const now = project.getState();
      const [path, id] =
        documentId === getDocumentId()
          ? [now.currentProjectPath, now.lastSavedSnapshot?.projectId]
          : [version.path, projectId];
      const snapshot = createProjectFile(videoPath, editor, id);
      if (forceDialog || path === null) {
        return isAutosave ? false : await dialogs.openProjectSaveDialog(now.projectNameDraft);
      }
      const reply = await findBridge().saveProjectFile?.(
        toStoredProject(snapshot),
        suggestedName,
        path,
      );
      if (!reply) throw new Error(say('editor.messages.saveFailed'));
      const isSaved = await finish({ ...version, snapshot }, reply, options);
      if (isSaved && !isAutosave) addThumbnail(documentId);
      return isSaved;
    } catch (error) {
      tellFailure(describeError(error), isAutosave);
      return false;
    }
  };

  const askAndSave = (save: () => Promise<boolean>) => {
    // Pressing the keys again while the dialog is open doesn't open a second one.
    question ??= save().finally(() => {
      question = null;
    });
    return question;
  };

  const saveProject: DocumentSaver['saveProject'] = async (forceDialog = false, options = {}) => {
    stopTimer();
    const version = takeVersion();
    const save = async () => {
      const isSaved = await enqueue(() => write(version, forceDialog, options));
      if (!isSaved && timer === undefined) scheduleAutosave(AUTOSAVE_RETRY_MS);
      return isSaved;
    };
    const asks = !options.isAutosave && (forceDialog || version.path === null);
    const isSaved = await (asks ? askAndSave(save) : save());
    if (options.isLeaving) await thumbnailWork;
    return isSaved;
  };

  const writeNamed = async (name: string, mode: ProjectSaveMode): Promise<boolean> => {
    const version = takeVersion();
    const { snapshot } = version;
    if (!snapshot) {
      notify.error(say('editor.messages.noVideo'));
      return false;
    }
    try {
      const reply = await findBridge().saveProjectFileNamed?.(
        toStoredProject(snapshot),
        name,
        undefined,
        mode,
      );
      if (!reply) throw new Error(say('editor.messages.saveFailed'));
      const isSaved = await finish({ ...version, snapshot }, reply, {});
      if (isSaved) addThumbnail(version.documentId);
      return isSaved;
    } catch (error) {
      notify.error(describeError(error));
      return false;
    }
  };

  const scheduleAutosave = (delayMs = AUTOSAVE_DELAY_MS) => {
    if (pauses > 0 || project.getState().currentProjectPath === null || !hasUnsavedChanges()) {
      stopTimer();
      return;
    }
    const snapshot = readSnapshot();
    if (timer !== undefined && snapshot === timedSnapshot) return;
    stopTimer();
    timedSnapshot = snapshot;
    timer = setTimeout(() => void saveProject(false, { isAutosave: true }), delayMs);
  };

  return {
    saveProject,
    async saveNamedProject(name, mode) {
      const trimmed = name.trim();
      if (!trimmed) {
        notify.error(say('editor.messages.nameRequired'));
        return false;
      }
      stopTimer();
      // Renaming removes the old file: an autosave that is still writing there would bring it back.
      return mode === 'copy' ? writeNamed(trimmed, mode) : enqueue(() => writeNamed(trimmed, mode));
    },
    scheduleAutosave: () => scheduleAutosave(),
    async settle() {
      await lastSave;
    },
    pauseAutosave() {
      pauses++;
      stopTimer();
      let isPaused = true;
      return () => {
        if (!isPaused) return;
        isPaused = false;
        pauses--;
        scheduleAutosave();
      };
    },
    dispose: stopTimer,
  };
}
