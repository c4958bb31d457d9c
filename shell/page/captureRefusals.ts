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
