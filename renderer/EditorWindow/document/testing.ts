/*
 * Lets tests run the editor's document without the real main process. The fake keeps project files
 * in a map, remembers the current project and session, and answers the bridge calls from them.
 * Writing and reading a project both make it the current one, while a new session closes it unless
 * told otherwise. Tests can also act from the other side: add a file, change the session, hold
 * autosaving or ask for a save before closing.
 */
import { vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import type { RecordingSession } from '../../../bridge/records/recording';
import type { ProjectFile } from '../../project/projectFile';
import { createProjectFile } from '../../project/projectFile';
import { DEFAULT_EDITOR_PREFERENCES } from './editorPreferences';
import { createEditorStores } from './editorStores';
import { createProjectController } from './lifecycle/projectController';

/**
 * Limits the fake to these members, so that the check on the object below reports one that is
 * absent or has the wrong shape.
 */
type ProjectBridge = Pick<
  Bridge,
  | 'openProjectFileAtPath'
  | 'loadCurrentProjectFile'
  | 'saveProjectFile'
  | 'saveProjectFileNamed'
  | 'setCurrentRecordingSession'
  | 'setCurrentVideoPath'
  | 'getCurrentRecordingSession'
  | 'getCurrentVideoPath'
  | 'getLocalMediaUrl'
  | 'onRecordingSessionChanged'
  | 'onRequestSaveBeforeClose'
  | 'onHoldAutosave'
  | 'setHasUnsavedChanges'
>;

/** A main process that keeps its project files in memory. */
export function createFakeMainProcess() {
  const files = new Map<string, ProjectFile>();
  const current: { project: string | null; session: RecordingSession | null } = {
    project: null,
    session: null,
  };
  const listeners = new Set<(session: RecordingSession) => void>();
  const unsaved: boolean[] = [];
  // A single handler, unlike the set of session listeners: registering another replaces it.
  let closeHandler: (() => boolean | Promise<boolean>) | null = null;
  let holdAutosave = (_isHeld: boolean) => {};

  // The state changes before the listeners are called, so one that asks for the current session
  // gets the new one.
  const changeSession = (session: RecordingSession, keepProject?: boolean) => {
    current.session = session;
    if (!keepProject) current.project = null;
    for (const listener of listeners) listener(session);
  };
  // Stores a clone, so that later edits in the editor can't reach the saved file. An id in the
  // project is kept; without one, a file at "/chosen" gets "id of /chosen".
  const write = (path: string, project: unknown) => {
    const file = structuredClone(project) as ProjectFile;
    const projectId = file.projectId ?? `id of ${path}`;
    files.set(path, { ...file, projectId });
    current.project = path;
    return { success: true as const, path, projectId };
  };
  // Fails for a null path or an unknown one and then leaves the current project alone. The caller
  // gets a clone, so changing it doesn't alter the file.
  const read = (path: string | null) => {
    const project = path === null ? undefined : files.get(path);
    if (path === null || !project) return { success: false as const, message: 'No such project' };
    current.project = path;
    return { success: true as const, path, project: structuredClone(project) };
  };

  // The mocks record their calls and can be given other answers by a test. Saving without a path
  // goes to "/chosen", as if the user had picked that. Saving a copy drops the id, so a copy named
  // "B" lands in "/p/B.quillary" with a new id made from that path.
  const bridge = {
    openProjectFileAtPath: vi.fn<Bridge['openProjectFileAtPath']>(async (path) => read(path)),
    loadCurrentProjectFile: vi.fn<Bridge['loadCurrentProjectFile']>(async () =>
      read(current.project),
    ),
    saveProjectFile: vi.fn<Bridge['saveProjectFile']>(async (project, _name, path) =>
      write(path ?? '/chosen', project),
    ),
    saveProjectFileNamed: vi.fn<Bridge['saveProjectFileNamed']>(
      async (project, name, _thumbnail, mode) =>
        write(
          `/p/${name}.quillary`,
          mode === 'copy' ? { ...(project as ProjectFile), projectId: undefined } : project,
        ),
    ),
    setCurrentRecordingSession: vi.fn<Bridge['setCurrentRecordingSession']>(
      async (session, options) => {
        changeSession(session, options?.preserveProjectPath);
        return { success: true as const };
      },
    ),
    setCurrentVideoPath: vi.fn<Bridge['setCurrentVideoPath']>(async (videoPath, options) => {
      // A bare video becomes a session without a webcam and goes through the same change, so
      // listeners hear of it too.
      changeSession({ videoPath }, options?.preserveProjectPath);
      return { success: true as const, webcamPath: null };
    }),
    getCurrentRecordingSession: vi.fn<Bridge['getCurrentRecordingSession']>(async () =>
      current.session
        ? { success: true as const, session: current.session }
        : { success: false as const },
    ),
    getCurrentVideoPath: vi.fn<Bridge['getCurrentVideoPath']>(async () => ({
      success: false as const,
    })),
    getLocalMediaUrl: vi.fn<Bridge['getLocalMediaUrl']>(async (path) => ({
      success: true as const,
      url: `media:${path}`,
    })),
    // Returns the way to stop listening, which takes out this listener only.
    onRecordingSessionChanged: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    onRequestSaveBeforeClose: (handler) => {
      closeHandler = handler;
      return () => {
        closeHandler = null;
      };
    },
    onHoldAutosave: (listener) => {
      holdAutosave = listener;
      return () => {};
    },
    setHasUnsavedChanges: (isUnsaved) => unsaved.push(isUnsaved),
  } satisfies ProjectBridge;

  return {
    bridge,
    files,
    current,
    changeSession,
    /** What the editor has reported, in order. */
    unsaved,
    // Resolves to undefined while no handler is registered, which a test can tell from a refusal.
    askToSaveBeforeClose: async () => closeHandler?.(),
    // Looks the listener up on each call, because the editor registers it only after this object
    // was made.
    holdAutosave: (isHeld: boolean) => holdAutosave(isHeld),
    // Puts a file in place without opening it: neither the current project nor the session
    // changes. Its id has the form "id:/p/a", unlike the "id of /p/a" that a first save gives.
    addProject(path: string, videoPath: string, editor: object = {}) {
      files.set(path, createProjectFile(videoPath, editor as ProjectFile['editor'], `id:${path}`));
    },
  };
}

/** An editor's document on a fake main process, without any panel. */
export function createTestDocument({
  captureThumbnail = async () => null,
}: {
  captureThumbnail?: () => Promise<string | null>;
} = {}) {
  // The bridge is made global before the stores and the controller exist, so that whatever they
  // ask for while being created is answered by the fake. It stays in place afterwards, so removing
  // it is up to the test.
  const main = createFakeMainProcess();
  globalThis.quillaryBridge = main.bridge;
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  const toasts: string[] = [];
  // All four kinds of toast end in one list, in the order shown, so a test sees the text but not
  // the kind.
  const toast = (message: string) => toasts.push(message);
  const controller = createProjectController({
    stores,
    notify: { success: toast, error: toast, info: toast, warning: toast },
    captureThumbnail,
  });
  return { main, stores, toasts, controller };
}
