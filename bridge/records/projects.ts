import type { IpcResult } from './ipcResult';
import type { PictureArea } from './recording';

/** Both sides refuse files of a later version, since they can't know what such a file holds. */
export const projectFileVersion = 2;

/**
 * A saved project crosses as plain data: the main process reads only its envelope, the editor
 * checks and upgrades the rest.
 */
export type ProjectData = unknown;

export type ProjectSaveResult = IpcResult<{
  path: string;
  projectId: string;
  /** Where a version is kept that something else had written to the project's file. */
  otherVersion?: string;
}>;
export type ProjectLoadResult = IpcResult<{ path: string; project: ProjectData }>;

/** "copy" makes a new project of it, "rename" removes the old file. */
export type ProjectSaveMode = 'copy' | 'rename';

export interface ProjectLibraryEntry {
  path: string;
  /** The file's name without its extension. */
  name: string;
  /** Milliseconds since 1970. */
  updatedAt: number;
  thumbnailPath: string | null;
  isCurrent: boolean;
  isInProjectsDirectory: boolean;
  /** Its recording is gone. Looked up for the newest projects only. */
  isVideoMissing?: boolean;
}

export interface ProjectLibrary {
  /** Newest first. */
  entries: readonly ProjectLibraryEntry[];
  /** There are projects, but all of them lie on disks that are away. */
  isOutOfReach?: boolean;
}

export interface ProjectLibraryListing extends ProjectLibrary {
  success: boolean;
  projectsDir: string | null;
  error?: string;
}

export interface CurrentVideoOptions {
  hideOverlayCursorByDefault?: boolean;
  windowArea?: PictureArea;
  /** True when the video belongs to the open project. Otherwise that project is closed. */
  preserveProjectPath?: boolean;
  /** It has just been recorded, so the user has never seen where it lies. */
  isNewRecording?: boolean;
}

export interface RecordingsDirectoryReply {
  success: boolean;
  path: string;
  isDefault: boolean;
  error?: string;
}

export type ChooseRecordingsDirectoryReply = IpcResult<{ path: string; isDefault: boolean }>;
