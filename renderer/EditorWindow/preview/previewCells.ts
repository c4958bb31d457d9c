import type { Film, FilmStretch } from '../../mediaTiming/film';
import { type Cell, cell } from '../document/valueStore';

/**
 * What changes with every frame, or is read by every frame. These cells are written and read without
 * going through React; the preview makes one record of them for its whole life and hands it to the
 * playback controller, the stage and the layers.
 */
export interface PreviewCells {
  /** Where the recording stands, in source milliseconds: exact at every presented frame. */
  currentTimeRef: Cell<number>;
  isPlayingRef: Cell<boolean>;
  /** Between a seeking event and its seeked event. */
  isSeekingRef: Cell<boolean>;
  /** Asks for one frame with camera and cursor at rest where they belong. */
  shouldSnapPausedFrameRef: Cell<boolean>;
  /** True only while the editor wants the preview to play. */
  allowPlaybackRef: Cell<boolean>;
  timeUpdateAnimationRef: Cell<number | null>;
  filmRef: Cell<Film>;
  /** Which part of the film that is. */
  stretchRef: Cell<FilmStretch | null>;
}

export function createPreviewCells(): PreviewCells {
  return {
    currentTimeRef: cell(0),
    isPlayingRef: cell(false),
    isSeekingRef: cell(false),
    shouldSnapPausedFrameRef: cell(false),
    allowPlaybackRef: cell(false),
    timeUpdateAnimationRef: cell<number | null>(null),
    filmRef: cell<Film>({ recordingMs: Number.POSITIVE_INFINITY, stretches: [] }),
    stretchRef: cell<FilmStretch | null>(null),
  };
}
