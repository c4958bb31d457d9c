/*
 * Builds the one object through which the editor opens, saves and undoes a document, on top of
 * stores and helpers passed in or created here. The helpers share a context, a source session and
 * a few closure variables: the document number, the state of a fresh recording and the time of the
 * last interaction. Once `connect` has run, store changes schedule a single follow-up task that
 * updates the saved baseline, reports unsaved work over the bridge, schedules an autosave and
 * refreshes the name draft. Unsaved state is derived by comparing the current snapshot with the
 * last saved one.
 */
import { findBridge } from '../../../../bridge/page';
import type { ProjectFile } from '../../../project/projectFile';
import type { DocumentContext, Notify } from '../documentContext';
import type { EditorStores } from '../editorStores';
import { createEditorHistory, type EditorHistory } from '../history/editorHistory';
import { followGestures } from '../history/followGestures';
import {
  createSnapshotReader,
  getCurrentSourcePath,
  getProjectDisplayName,
  isProjectSnapshotDirty,
} from '../projectSnapshot';
import { rememberPreferences } from '../rememberPreferences';
import { createSettledTask } from '../settledTask';
import { commitTypedText } from '../textFields';
import { type FreshRecording, followFreshRecording, watchInteractions } from './freshRecording';
import { createOpenActions, type OpenActions } from './openActions';
import { createDocumentOpener, type DocumentOpener } from './openDocument';
import { createProjectDialogs, type ProjectDialogs } from './projectDialogs';
import { refreshProjectLibrary } from './projectLibrary';
import { createProjectNameActions, type ProjectNameActions } from './projectNames';
import { createDocumentSaver, type DocumentSaver } from './saveDocument';
import { createSourceSession, type SourceSession } from './sourceSession';
import { openStartupDocument, type StartupRequest } from './startupDocument';
import { createWebcamLink, type WebcamLink } from './webcamLink';

/** What the document is at the moment. Reading costs little while nothing changes. */
export interface DocumentStatus {
  /** Another one for each document that is opened, also for the same file. */
  readonly documentId: number;
  readonly currentSourcePath: string | null;
  readonly projectDisplayName: string;
  readonly hasUnsavedChanges: boolean;
  readonly currentProjectSnapshot: ProjectFile | null;
}

/** Owns the document as a file: opening, saving, what is unsaved, undo. */
export interface ProjectController {
  readonly status: DocumentStatus;
  readonly history: EditorHistory;
  readonly lifecycle: ProjectDialogs &
    DocumentOpener &
    WebcamLink &
    Pick<SourceSession, 'syncActiveVideoSource'>;
  readonly saveActions: ProjectNameActions &
    Pick<DocumentSaver, 'saveProject'> & {
      /**
       * Unlike `saveProject`, the two handlers first commit text that is still being typed, so
       * they suit buttons and menus.
       */
      handleSaveProject(): Promise<boolean>;
      handleSaveProjectAs(): Promise<void>;
    };
  readonly openActions: OpenActions;
  refreshProjectLibrary(): Promise<void>;
  /**
   * Makes a change that follows from the document itself, such as the first clip of a recording: it
   * can't be undone, and an unchanged document stays unchanged.
   */
  makeOwnChange(change: () => void): void;
  /** Starts to work with the window and the main process; returns the way to stop. */
  connect(): () => void;
  /** Opens the window's first document; asking again changes nothing. */
  openStartupDocument(request: StartupRequest): Promise<void>;
}

function listenTo(type: keyof WindowEventMap, listener: () => void): () => void {
  window.addEventListener(type, listener);
  return () => window.removeEventListener(type, listener);
}

export function createProjectController({
  stores,
  notify,
  captureThumbnail,
}: {
  stores: EditorStores;
  notify: Notify;
  /** A small picture of the edit as a PNG data URL, null when there is nothing to draw. */
  captureThumbnail(): Promise<string | null>;
}): ProjectController {
  const { project, timeline, appearance, ui, exportSettings, automaticEdits } = stores;
  let documentId = 0;
  let freshRecording: FreshRecording | null = null;
  // Minus infinity means that no interaction has been seen yet: the time elapsed since then is
  // infinite, whatever the clock says.
  let lastInteractionAt = Number.NEGATIVE_INFINITY;

  const history = createEditorHistory(stores);
  const readSnapshot = createSnapshotReader(stores);
  const context: DocumentContext = {
    stores,
    history,
    notify,
    readSnapshot,
    // A function, not a value, because `documentId` goes up with each document while the context
    // object stays the same.
    getDocumentId: () => documentId,
  };

  // Remembers the last comparison. `isDirty` holds for just this pair of objects, matched by
  // identity, so `readSnapshot` has to return the same object while nothing changes for this to
  // save work. With both sides null at the start, the answer is false without comparing.
  let compared: { snapshot: ProjectFile | null; saved: ProjectFile | null; isDirty: boolean } = {
    snapshot: null,
    saved: null,
    isDirty: false,
  };
  const hasUnsavedChanges = () => {
    const snapshot = readSnapshot();
    const saved = project.getState().lastSavedSnapshot;
    if (compared.snapshot !== snapshot || compared.saved !== saved) {
      compared = { snapshot, saved, isDirty: isProjectSnapshotDirty(snapshot, saved) };
    }
    return compared.isDirty;
  };

  // The object stays the same and its getters work out the value at each read. Copying a property
  // out, for example by destructuring, keeps the value of that moment.
  const status: DocumentStatus = {
    get documentId() {
      return documentId;
    },
    get currentSourcePath() {
      return getCurrentSourcePath(stores);
    },
    get projectDisplayName() {
      return getProjectDisplayName(project.getState());
    },
    get hasUnsavedChanges() {
      return hasUnsavedChanges();
    },
    get currentProjectSnapshot() {
      return readSnapshot();
    },
  };

  /**
   * Makes a change that the user needn't be asked about: a document without unsaved changes stays
   * so.
   */
  const changeQuietly = (change: () => void) => {
    // Has to be read before the change, since afterwards the document would differ from its saved
    // snapshot in any case. Example: saved A and current A, the change gives B, B becomes the
    // saved snapshot and nothing is unsaved. Had the user already edited A, the early return below
    // keeps A as the saved snapshot and the edit stays unsaved.
    const wasUnchanged = !hasUnsavedChanges();
    change();
    if (!wasUnchanged) return;
    const baseline = readSnapshot();
    // `followFresh` writes this baseline back as the saved snapshot on its next run. Left at the
    // old value, it could undo the line below and make the document look edited. A null recording
    // stays null.
    freshRecording = freshRecording && { ...freshRecording, baseline };
    project.getState().setLastSavedSnapshot(baseline);
  };
  /**
   * A recording's webcam may be stored after the editor has opened. Only a project file has to be told:
   * a recording that is opened again finds its webcam by itself.
   */
  const takeNews = (change: () => void) => {
    // With a project path the change runs plainly, so the saved snapshot stays behind and the
    // difference counts as unsaved.
    if (project.getState().currentProjectPath === null) changeQuietly(change);
    else change();
  };

  const refreshLibrary = () => refreshProjectLibrary(project);
  const dialogs = createProjectDialogs(project);
  const session = createSourceSession(stores, takeNews);
  // The number moves on and the fresh recording is dropped together, so the baseline of the
  // previous document can't be applied to the next one.
  const opener = createDocumentOpener(context, session, () => {
    documentId++;
    freshRecording = null;
  });
  const saver = createDocumentSaver(context, dialogs, {
    captureThumbnail,
    refreshLibrary,
    hasUnsavedChanges,
  });
  const names = createProjectNameActions(context, dialogs, saver, () => status.projectDisplayName);
  const openActions = createOpenActions(context, {
    dialogs,
    saver,
    opener,
    session,
    hasUnsavedChanges,
    refreshLibrary,
  });

  // Passes the previous state in and keeps what comes back, so the recording is followed from run
  // to run. `now` and `lastInteractionAt` both come from `performance.now()` and can be
  // subtracted.
  const followFresh = () => {
    const snapshot = readSnapshot();
    if (!snapshot) return;
    const { lastSavedSnapshot, currentProjectPath } = project.getState();
    freshRecording = followFreshRecording(freshRecording, {
      snapshot,
      lastSavedSnapshot,
      hasProjectPath: currentProjectPath !== null,
      isAutoZoomPending: automaticEdits.pendingFreshRecordingAutoZoomPathRef.current !== null,
      lastInteractionAt,
      now: performance.now(),
    });
    // The baseline becomes the saved snapshot, so only what differs from it counts as unsaved.
    if (freshRecording?.baseline) {
      project.getState().setLastSavedSnapshot(freshRecording.baseline);
    }
  };

  let startup: Promise<void> | null = null;
  // Null equals neither true nor false, so the first report goes out even when nothing is unsaved.
  let reportedUnsaved: boolean | null = null;
  const reportUnsaved = () => {
    // Typed text has its own flag and counts as unsaved even while the snapshots match.
    const isUnsaved = hasUnsavedChanges() || project.getState().hasTypedText;
    if (isUnsaved === reportedUnsaved) return;
    reportedUnsaved = isUnsaved;
    findBridge().setHasUnsavedChanges?.(isUnsaved);
  };

  // The order matters: `followFresh` may move the saved snapshot, and `reportUnsaved` compares
  // with it. The other way round, a state that is about to be cleared would be reported first. The
  // name draft is left alone while the user is editing it.
  const followDocument = createSettledTask(() => {
    followFresh();
    reportUnsaved();
    saver.scheduleAutosave();
    const { isEditingProjectName, setProjectNameDraft } = project.getState();
    if (!isEditingProjectName) setProjectNameDraft(status.projectDisplayName);
  });

  const saveActions: ProjectController['saveActions'] = {
    ...names,
    saveProject: saver.saveProject,
    handleSaveProject() {
      commitTypedText();
      return saver.saveProject();
    },
    async handleSaveProjectAs() {
      commitTypedText();
      // The project browser closes only after a successful save; a result of false leaves it as it
      // was.
      if (await saver.saveProject(true)) project.getState().setProjectBrowserOpen(false);
    },
  };

  const connectToWindow = (): (() => void)[] => {
    const bridge = findBridge();
    // Ends the current hold, or does nothing when there is none. Each message releases the earlier
    // hold first, so true, true, false ends with autosave running and not with one pause left
    // over.
    let resumeAutosave = () => {};
    const subscriptions = [
      bridge.onRequestSaveBeforeClose?.(() => {
        commitTypedText();
        return saver.saveProject(false, { isLeaving: true });
      }),
      bridge.onHoldAutosave?.((isHeld) => {
        resumeAutosave();
        resumeAutosave = isHeld ? saver.pauseAutosave() : () => {};
      }),
      bridge.onMenuLoadProject?.(() => {
        // Behind an open dialog the list couldn't be reached.
        if (!document.querySelector('[data-modal]')) openActions.handleOpenProjectBrowser();
      }),
      bridge.onMenuSaveProject?.(() => void saveActions.handleSaveProject()),
      bridge.onMenuSaveProjectAs?.(() => void saveActions.handleSaveProjectAs()),
    ];
    // Bridge methods are optional, and one that is absent leaves undefined in the list, which is
    // filtered out so that each remaining entry can be called to stop.
    return [
      ...subscriptions.filter((stop) => stop !== undefined),
      session.connect(),
      rememberPreferences(stores),
      followGestures(history),
      watchInteractions(() => {
        lastInteractionAt = performance.now();
      }),
      // The main process is about to decide whether there is anything to ask about.
      listenTo('beforeunload', commitTypedText),
      appearance.subscribe((now, before) => {
        // Acts only on the step from on to off. Clearing the path makes `isAutoZoomPending` false
        // at the next `followFresh`.
        if (!now.autoApplyFreshRecordingAutoZooms && before.autoApplyFreshRecordingAutoZooms) {
          automaticEdits.pendingFreshRecordingAutoZoomPathRef.current = null;
        }
      }),
    ];
  };

  return {
    status,
    history,
    lifecycle: {
      ...dialogs,
      ...opener,
      ...createWebcamLink(context, session),
      syncActiveVideoSource: session.syncActiveVideoSource,
    },
    saveActions,
    openActions,
    refreshProjectLibrary: refreshLibrary,
    makeOwnChange(change) {
      // `amend` takes care of the undo side and `changeQuietly` of the saved snapshot, so the
      // change has to pass through both.
      changeQuietly(() => history.amend(change));
    },
    connect() {
      const stopWatching = [
        ...[timeline, appearance, exportSettings, project].map((store) =>
          store.subscribe(followDocument.schedule),
        ),
        ui.subscribe((now, before) => {
          // Of the ui store only the aspect ratio matters here; other ui changes schedule nothing.
          if (now.aspectRatio !== before.aspectRatio) followDocument.schedule();
        }),
        ...connectToWindow(),
      ];
      // Runs the task once without waiting for a store change, so the state at connection is
      // reported too.
      followDocument.schedule();
      return () => {
        // Subscriptions end first, so no store change can schedule the task again after it is
        // cancelled.
        for (const stop of stopWatching) stop();
        followDocument.cancel();
        saver.dispose();
      };
    },
    openStartupDocument(request) {
      // The promise is kept as soon as the opening starts, so a second call during or after it
      // gets the same promise and its own request is ignored. Without an error, only `loading` is
      // written and an `error` already in the store stays.
      startup ??= openStartupDocument(request, opener, session).then((error) =>
        project.setState(error === null ? { loading: false } : { loading: false, error }),
      );
      return startup;
    },
  };
}
