import type { OutputMs, SourceMs } from './clocks';
import { type Film, type FilmStretch, getFilmDurationMs } from './film';

/** What a frame of the output shows, and when. */
export interface FilmMoment {
  sourceMs: SourceMs;
  outputMs: OutputMs;
  /** In the output. */
  durationMs: number;
  passage: number;
  /** The film has jumped in the recording since the frame before. */
  isJoint: boolean;
}

export interface FilmFrame extends FilmMoment {
  index: number;
  stretch: FilmStretch;
}

/** Less than this part of a frame counts as none: a length of 4.0000001 s has no extra frame. */
const ROUNDING = 0.001;

export function countFilmFrames(film: Film, frameRate: number): number {
  return Math.max(0, Math.ceil((getFilmDurationMs(film) * frameRate) / 1000 - ROUNDING));
}

/**
 * Joins stretches that follow each other in the recording at the same speed, as if the clip had
 * never been split.
 */
function joinStretches(stretches: readonly FilmStretch[]): FilmStretch[] {
  const joined: FilmStretch[] = [];
  for (const stretch of stretches) {
    const last = joined.at(-1);
    const goesOn = last && last.endMs === stretch.startMs && last.speed === stretch.speed;
    if (goesOn) joined[joined.length - 1] = { ...last, endMs: stretch.endMs };
    else joined.push(stretch);
  }
  return joined;
}

/**
 * Frames are counted over the whole film, not for each stretch anew: the rounding at a hundred cuts
 * would otherwise leave the picture seconds behind the sound.
 */
export function* listFilmFrames(film: Film, frameRate: number): Generator<FilmFrame> {
  const durationMs = 1000 / frameRate;
  let index = 0;
  let lastRun: number | null = null;
  for (const stretch of joinStretches(film.stretches)) {
    const { startMs, endMs, speed, outputStartMs, run, passage } = stretch;
    const outputEndMs = outputStartMs + (endMs - startMs) / speed;
    for (; (index + ROUNDING) * durationMs < outputEndMs; index++) {
      const outputMs = index * durationMs;
      const playedMs = Math.max(0, outputMs - outputStartMs) * speed;
      const isJoint = run !== lastRun;
      const moment = { sourceMs: startMs + playedMs, outputMs, durationMs, passage, isJoint };
      yield { index, ...moment, stretch };
      lastRun = run;
    }
  }
}
