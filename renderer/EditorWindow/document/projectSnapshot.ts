/*
 * Turns the editor's stores into the project file that a save would write, and tells whether that
 * differs from the last saved one. The reader collects the persisted fields on each call but hands
 * back its former object while they are unchanged, so callers can compare snapshots by identity.
 * The film's name is derived from the same paths.
 */
import { nameFilm } from '../../locales/nameFilm';
import { say } from '../../locales/say';
import type { PersistedEditorState } from '../../project/editFields';
import { PERSISTED_FIELDS } from '../../project/editFields';
import { getBaseName } from '../../project/fileNames';
import { fileUrlToPath } from '../../project/fileUrls';
import { pickFields } from '../../project/pickFields';
import type { ProjectFile } from '../../project/projectFile';
import { createProjectFile } from '../../project/projectFile';
import type { EditorStores } from './editorStores';
import { isDeepEqual } from './isDeepEqual';
import type { ProjectState } from './projectStore';

/**
 * Callers may pass whole store states: actions, selections and other values that aren't persisted
 * are dropped here.
 */
export function buildPersistedEditorState(state: PersistedEditorState): PersistedEditorState {
  return pickFields(state, PERSISTED_FIELDS);
}

/**
 * The local path wins; the URL is converted only where no path is known.
 */
const findSourcePath = ({ videoSourcePath, videoPath }: ProjectState) =>
  videoSourcePath ?? (videoPath === null ? null : fileUrlToPath(videoPath));

export const getCurrentSourcePath = ({ project }: Pick<EditorStores, 'project'>): string | null =>
  findSourcePath(project.getState());

/**
 * Reads the document as a save would write it; null while no source is open. As long as nothing
 * has changed, the same object comes back.
 */
export function createSnapshotReader(stores: EditorStores): () => ProjectFile | null {
  let latest: ProjectFile | null = null;
  return () => {
    const videoPath = getCurrentSourcePath(stores);
    // The last snapshot is kept, so the same object returns if the same unchanged source is opened
    // again.
    if (videoPath === null) return null;
    const editor = buildPersistedEditorState({
      ...stores.appearance.getState(),
      ...stores.timeline.getState(),
      ...stores.exportSettings.getState(),
      aspectRatio: stores.ui.getState().aspectRatio,
    });
    const { lastSavedSnapshot } = stores.project.getState();
    // The id comes from the last save, so a first save that brings an id leads to a new snapshot.
    const snapshot = createProjectFile(videoPath, editor, lastSavedSnapshot?.projectId);
    // Fields are compared by identity, so the stores must replace a list or object to change it. A
    // region altered in place would go unnoticed here.
    const isSame =
      latest !== null &&
      latest.videoPath === snapshot.videoPath &&
      latest.projectId === snapshot.projectId &&
      PERSISTED_FIELDS.every((field) => Object.is(latest?.editor[field], editor[field]));
    if (!isSame) latest = snapshot;
    return latest;
  };
}

export function isProjectSnapshotDirty(
  current: ProjectFile | null,
  baseline: ProjectFile | null,
): boolean {
  // With no baseline, any open source counts as unsaved.
  return current !== null && !isDeepEqual(current, baseline);
}

/** What the user calls the open film. */
export function getProjectDisplayName(project: ProjectState): string {
  const { currentProjectPath, windowTitle } = project;
  const fileName = getBaseName(currentProjectPath ?? findSourcePath(project) ?? '');
  // An empty name also has to fall back to "Untitled", which `??` would let through.
  return nameFilm(fileName, windowTitle) || say('editor.project.untitled');
}
