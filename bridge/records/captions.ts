import type { IpcResult } from './ipcResult';
import type { ProjectLoadResult } from './projects';

/** Times are on the recording's own clock. */
export interface CaptionWord {
  text: string;
  startMs: number;
  endMs: number;
  /** A space separates the word from the one before. */
  leadingSpace?: boolean;
}

export interface CaptionCue {
  id: string;
  startMs: number;
  endMs: number;
  text: string;
  words?: CaptionWord[];
}

export interface AutoCaptionRequest {
  videoPath: string;
  /** The program's own runtime when left out. */
  whisperExecutablePath?: string | null;
  whisperModelPath: string;
  /** "auto" when left out. */
  language?: string;
}

export type AutoCaptionResult = IpcResult<{ cues: CaptionCue[] }> & {
  /**
   * The program that makes captions is missing, but can be built here: see
   * "install-whisper-runtime".
   */
  canInstallRuntime?: boolean;
};

/** How far a caption run is, or the building of the program that listens. */
export interface AutoCaptionProgress {
  step: 'installing' | 'sound' | 'listening' | 'cutting';
  /** 0 to 100; null while nobody knows. */
  percent: number | null;
}

export interface WhisperModelStatus {
  success: boolean;
  exists: boolean;
  path: string | null;
  error?: string;
}

export interface WhisperModelDownloadProgress {
  status: 'idle' | 'downloading' | 'downloaded' | 'error';
  /** 0 to 100. */
  progress: number;
  path: string | null;
  error?: string;
}

export type FilePickResult = IpcResult<{ path: string }>;

export type VideoFilePickResult =
  | { success: true; kind: 'media'; path: string /** Lower case, no point. */; extension: string }
  | (Extract<ProjectLoadResult, { success: true }> & { kind: 'project' })
  | (Extract<ProjectLoadResult, { success: false }> & { kind?: undefined });
