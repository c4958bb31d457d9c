import { type Cell, cell } from './valueStore';

/**
 * The edits that the editor makes by itself. They are remembered, so that each is made only once
 * for the open recording.
 */
export interface AutomaticEdits {
  /** Whether the open source has got its clips. */
  readonly clipInitializedRef: Cell<boolean>;
  /** The clip over the whole recording grows until its length is known. */
  readonly autoFullTrackClipIdRef: Cell<string | null>;
  readonly autoFullTrackClipEndMsRef: Cell<number | null>;
  /** The playable URL for which zooms were suggested. */
  readonly autoSuggestedVideoPathRef: Cell<string | null>;
  /** The playable URL of a fresh recording that still waits for its suggested zooms. */
  readonly pendingFreshRecordingAutoZoomPathRef: Cell<string | null>;
}

export const createAutomaticEdits = (): AutomaticEdits => ({
  clipInitializedRef: cell(false),
  autoFullTrackClipIdRef: cell<string | null>(null),
  autoFullTrackClipEndMsRef: cell<number | null>(null),
  autoSuggestedVideoPathRef: cell<string | null>(null),
  pendingFreshRecordingAutoZoomPathRef: cell<string | null>(null),
});
