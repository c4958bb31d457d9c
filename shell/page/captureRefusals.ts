/** The display has been unplugged, or the window closed. A page knows these errors by their names. */
export class SourceGoneError extends Error {
  override readonly name = 'SourceGoneError';

  constructor(cause?: unknown) {
    super('The screen or window to record is no longer there', { cause });
  }
}

/** A desktop that lets programs record only through its portal has none. */
export class NoPortalError extends Error {
  override readonly name = 'NoPortalError';
}

/** The portal of this desktop gives only whole screens away. */
export class NoWindowsError extends Error {
  override readonly name = 'NoWindowsError';
}

/** The user has chosen what to record, and the portal failed to deliver it. */
export class NoPictureSentError extends Error {
  override readonly name = 'NoPictureSentError';
}
