export interface UpdateToastPayload {
  version: string;
  phase: 'available' | 'downloading' | 'ready' | 'error';
  detail: string;
  /** How long "Not now" puts the reminder off. */
  delayMs: number;
  isExperimental: boolean;
  /** A development preview: nothing is downloaded or installed. */
  isPreview?: boolean;
  progressPercent?: number;
  transferredBytes?: number;
  totalBytes?: number;
  remainingBytes?: number;
  bytesPerSecond?: number;
  primaryAction?: 'install-and-restart' | 'retry-check';
}

export interface UpdateStatusSummary {
  status: 'idle' | 'downloading' | 'ready' | 'error';
  currentVersion: string;
  availableVersion: string | null;
  detail?: string;
}

export interface ExperimentalUpdatesReply {
  success: boolean;
  enabled: boolean;
  error?: string;
}

export interface UpdateCheckReply {
  success: boolean;
  logPath: string;
}
