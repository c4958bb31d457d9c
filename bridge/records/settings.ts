export interface RecordingPreferences {
  microphoneEnabled: boolean;
  microphoneDeviceId?: string;
  systemAudioEnabled: boolean;
  webcamEnabled: boolean;
  webcamDeviceId?: string;
}

export type BrowserMicrophoneProfile =
  'processed' | 'no-agc' | 'no-echo' | 'no-noise-suppression' | 'raw';

export interface BrowserMicrophoneProfileConfig {
  browserMicrophoneProfile: BrowserMicrophoneProfile;
  /** The setting as given, also when it names no profile. */
  requestedBrowserMicrophoneProfile: string | null;
}

export interface CountdownResult {
  success: boolean;
  cancelled?: boolean;
  /** Its window can't have been in the picture that is about to be recorded. */
  wasOutOfPicture?: true;
  error?: string;
}

export interface AppSettingReply {
  success: boolean;
  value: unknown;
}

export type RecordingPreferencesReply = { success: true } & RecordingPreferences;
export type CountdownDelayReply = { success: true; delay: number };
export type ActiveCountdownReply = { success: true; seconds: number | null };
