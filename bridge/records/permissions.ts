export interface AccessibilityPermissionReply {
  success: true;
  trusted: boolean;
  /** The system may have asked the user. */
  prompted: boolean;
}

export interface ScreenRecordingPermissionReply {
  success: boolean;
  /** The system's word for it; "unknown" on failure. */
  status: string;
  error?: string;
}
