export interface CloudError {
  /** HTTP status; 0 when the request could not be sent. */
  status: number;
  code: string;
  /** Shown to the user. */
  message: string;
  details: Record<string, unknown> | null;
}

/** Code of a call that wasn't made any more, because somebody else has signed in since it was begun. */
export const OTHER_ACCOUNT = 'OTHER_ACCOUNT';

/** The reply of every call to the cloud service. */
export type CloudResult<Value> = { ok: true; value: Value } | { ok: false; error: CloudError };

export interface AccountState {
  signedIn: boolean;
  userId: string | null;
  /** The service has ended the session, and not the user. */
  hasEnded?: boolean;
  /**
   * Missing unless the user has just signed in. False without a keyring: the account is then
   * forgotten when the program ends.
   */
  isRemembered?: boolean;
}

export interface AccountProfile {
  userId: string;
  name: string | null;
  email: string | null;
  companyName: string | null;
}

/** Credits. */
export interface Wallet {
  subscriptionBalance: number;
  topupBalance: number;
  totalAvailable: number;
  planName: string | null;
  creditsResetAt: string | null;
}

export interface Voice {
  id: string;
  name: string;
  gender: string | null;
  accent: string | null;
  description: string | null;
  /** "multi" when it speaks several. */
  language: string;
  languageLabel: string | null;
  previewUrl: string | null;
  isDefault: boolean;
}

export interface VoiceCatalog {
  defaultVoiceId: string | null;
  /** Language code to its name, and to its default voice. */
  languageNames: Record<string, string>;
  languageDefaults: Record<string, string>;
  voices: Voice[];
}

export interface Playlist {
  id: string;
  name: string;
  description: string | null;
  visibility: string | null;
  coverImage: string | null;
  recordingCount: number;
}

/** A video in the web studio. */
export interface StudioProject {
  id: string;
  name: string;
  sessionId: string | null;
  folderId: string | null;
  createdAt: string | null;
  updatedAt: string | null;
}

export interface UploadRequest {
  filePath: string;
  projectName: string;
  /** The video that gets the script, also when the page that asks is gone by then. */
  owner?: { videoPath: string; link: Omit<ProjectLink, 'sessionId'> };
}

export interface UploadProgress {
  /** Empty until the upload has one. */
  sessionId: string;
  /** "uploading", "processing", "complete" or a stage that the service names. */
  stage: string;
  percent: number;
  message: string;
}

/** How far a script is that is made in the background for a video. */
export interface BackgroundJob {
  sourcePath: string;
  /** Who had it begun, and is the only one to see it. */
  userId: string | null;
  phase: 'preparing' | 'uploading' | 'processing' | 'ready' | 'no-speech' | 'cancelled' | 'failed';
  percent: number;
  message: string;
  /** Of the error that has ended it. */
  code?: string;
  sessionId?: string;
}

/** Ties a local video to the cloud session made from it. */
export interface ProjectLink {
  sessionId: string;
  /** Whose script it is; links from before accounts were told apart have none. */
  userId?: string;
  /** The clip layout that was uploaded; "raw-recording" for the plain recording. */
  layoutSignature: string;
  /** ISO 8601. */
  uploadedAt: string;
  narrationAudioRegionIds: string[];
  /** Which voiceover was placed last, or turned out to be of no use; see `voiceoverVersion`. */
  voiceover?: string;
  /** Muted in favour of the narration. */
  mutedClipIds: string[];
  /** What the user had muted before, in milliseconds of the recording: cuts give clips new names. */
  mutedBefore?: { startMs: number; endMs: number }[];
  videoUrl?: string | null;
  noSpeech?: boolean;
}

export interface LiveTranscriptionToken {
  token: string;
  wsUrl: string;
}

export interface LiveTranscriptWord {
  word: string;
  /** Seconds. */
  start: number;
  end: number;
}

export interface LiveTranscript {
  text: string;
  words: LiveTranscriptWord[];
}

export interface RecordingFinishedPayload {
  videoPath: string;
  transcript?: LiveTranscript;
  projectName?: string;
}
