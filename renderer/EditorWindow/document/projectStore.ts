import type { StoreApi } from 'zustand/vanilla';
import type { ProjectLibraryEntry } from '../../../bridge/records/projects';
import type { ProjectFile } from '../../project/projectFile';
import { createValueStore, type ValueState } from './valueStore';

/** Which files are open, what was saved last, and the project dialogs. */
interface ProjectValues {
  /** The URL under which the page plays the source. */
  videoPath: string | null;
  /** The source recording as a local path. */
  videoSourcePath: string | null;
  /** What the recorded window was called, while a recording of one is open that has no project yet. */
  windowTitle: string | null;
  /** Null for a document that was never saved. */
  currentProjectPath: string | null;
  projectLibraryEntries: readonly ProjectLibraryEntry[];
  areProjectsOutOfReach: boolean;
  projectBrowserOpen: boolean;
  isEditingProjectName: boolean;
  projectNameDraft: string;
  isSavingProjectName: boolean;
  projectSaveDialogOpen: boolean;
  projectSaveDialogDraft: string;
  isSavingProjectDialog: boolean;
  unsavedChangesDialogOpen: boolean;
  unsavedChangesDialogQuestion: string;
  /** What the document is compared with to tell whether it has unsaved changes. */
  lastSavedSnapshot: ProjectFile | null;
  /** A field holds text that the document doesn't have yet. */
  hasTypedText: boolean;
  /** The first document isn't chosen yet. */
  loading: boolean;
  /** Shown instead of the editor. */
  error: string | null;
}

export type ProjectState = ValueState<ProjectValues>;

export function createProjectStore(): StoreApi<ProjectState> {
  return createValueStore<ProjectValues>({
    videoPath: null,
    videoSourcePath: null,
    windowTitle: null,
    currentProjectPath: null,
    projectLibraryEntries: [],
    areProjectsOutOfReach: false,
    projectBrowserOpen: false,
    isEditingProjectName: false,
    projectNameDraft: '',
    isSavingProjectName: false,
    projectSaveDialogOpen: false,
    projectSaveDialogDraft: '',
    isSavingProjectDialog: false,
    unsavedChangesDialogOpen: false,
    unsavedChangesDialogQuestion: '',
    lastSavedSnapshot: null,
    hasTypedText: false,
    loading: true,
    error: null,
  });
}
