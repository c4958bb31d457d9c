import {
  type FilmPlace,
  type FilmStretch,
  findNextJoint,
  findPlaceOfSource,
  getRestOfRunMs,
} from '../../../mediaTiming/film';
import { enablePreservesPitch } from '../../../mediaTiming/mediaTime';
import { setPlaybackRate } from '../../../mediaTiming/playbackRate';
import type { SoundChannel } from '../../../scene/audio/SoundChannel';
import type { MediaRelay } from '../../../scene/media/MediaRelay';
import type { PreviewCells } from '../previewCells';
import { createFastForward } from './fastForward';
import { refreshVideoFrame } from './previewVideoElement';
import type { Scrubbing } from './Scrubbing';

interface PlaybackControllerOptions extends PreviewCells {
  videos: Pick<MediaRelay<HTMLVideoElement>, 'current' | 'await' | 'jumpTo'>;
  scrubbing: Omit<Scrubbing, 'close'>;
  sound: Pick<SoundChannel, 'hear'>;
  onPlayStateChange(isPlaying: boolean): void;
  /** Source seconds, and the stretch of the film that they belong to. */
  onTimeUpdate(seconds: number, stretch: FilmStretch | null): void;
  /** Monotonic milliseconds. */
  now?(): number;
}

export interface PlaybackController {
  dispose(): void;
  seek(place: FilmPlace): void;
  /** To be called before playback starts: at its end the film begins anew. */
  rewind(): void;
  handlePlay(): void;
  handlePause(): void;
  handleSeeking(): void;
  handleSeeked(): void;
  /** Makes a paused element present its picture anew. The film stays where it is. */
  refreshFrame(): Promise<void>;
  /** The edit has changed: the picture may have another place in its film. */
  handleFilmChange(): void;
}

const REPORT_INTERVAL_MS = 30;
/** A media element rounds the position that it is given. */
const POSITION_TOLERANCE_MS = 1;
/**
 * A stretch counts as played this much before its end, or the picture behind it would flash up. An
 * element's clock moves in steps of 10 ms.
 */
const EARLY_MS = 12;
/**
 * A recording has no new pictures while its screen stands still, and none once only its sound goes on.
 * After this time without one the film follows the element's clock: zooms, captions and the playhead move
 * on.
 */
const STILL_MS = 50;
const FRAME_MS = 1000 / 60;
/** An element that takes longer to find a place may never find it. */
const SEEK_PATIENCE_MS = 500;
/** Between two places, the playhead is dragged and not set; longer, and it rests. */
const DRAGGING_MS = 150;
/** In the film. More than this, and the pictures have run ahead of the clock. */
const LEAD_MS = 250;
/**
 * When the position changes by a seek and then rests for this long, the user means to play from
 * there.
 */
const REST_MS = 250;

/**
 * Follows the preview's media elements, which are the editor's clock: plays the film's stretches one
 * after another, each at its speed, and reports the position.
 */
export function createPlaybackController(options: PlaybackControllerOptions): PlaybackController {
  const { videos, filmRef, stretchRef, currentTimeRef, isPlayingRef, isSeekingRef } = options;
  const { timeUpdateAnimationRef } = options;
  const now = options.now ?? (() => performance.now());
  let frameCallback: { video: HTMLVideoElement; id: number } | null = null;
  let clockTimer: ReturnType<typeof setTimeout> | undefined;
  /** No picture has come for some time. */
  let isStill = false;
  let lastReportMs = Number.NEGATIVE_INFINITY;
  const fastForward = createFastForward(now);
  enablePreservesPitch(videos.current);

  /** Where the element is to go once it has shown what it looks for now. */
  let wantedSeconds: number | null = null;
  /** Where the film stands while the element only presents its picture anew. */
  let refreshedSeconds: number | null = null;
  let patienceTimer: ReturnType<typeof setTimeout> | undefined;
  let restTimer: ReturnType<typeof setTimeout> | undefined;
  let lastMoveMs = Number.NEGATIVE_INFINITY;
  /** The element waits until the playhead rests, since looking for places takes it too long. */
  let isDragging = false;

  /** The time of the picture on the screen, since the last jump. */
  let shownSeconds: number | null = null;

  const getPosition = () => wantedSeconds ?? refreshedSeconds ?? videos.current.currentTime;
  const getPositionMs = () => 1000 * getPosition();

  /**
   * Seeks, or remembers the place while the element is still seeking: an element that gets a new
   * place before it has shown the last one stays black until the pointer rests.
   */
  function moveTo(seconds: number): void {
    wantedSeconds = seconds;
    clearTimeout(patienceTimer);
    const { seeking, paused } = videos.current;
    const isSoon = now() - lastMoveMs < DRAGGING_MS;
    lastMoveMs = now();
    isDragging = paused && isSoon && options.scrubbing.look(1000 * seconds);
    if (isDragging) patienceTimer = setTimeout(moveOn, DRAGGING_MS);
    else if (seeking && paused) patienceTimer = setTimeout(moveOn, SEEK_PATIENCE_MS);
    else moveOn();
  }

  /** Moves the element to the wanted place, if there is one. Answers whether there was. */
  function moveOn(): boolean {
    clearTimeout(patienceTimer);
    if (isDragging) options.scrubbing.letElementSeek();
    isDragging = false;
    const seconds = wantedSeconds;
    if (seconds === null) return false;
    wantedSeconds = null;
    videos.current.currentTime = seconds;
    return true;
  }

  /** The stretch that plays; the film may have been changed meanwhile. */
  function findStretch(): FilmStretch | null {
    const { current: film } = filmRef;
    const { current: stretch } = stretchRef;
    if (!stretch || !film.stretches.includes(stretch)) {
      stretchRef.current = findPlaceOfSource(film, getPositionMs(), stretch)?.stretch ?? null;
    }
    return stretchRef.current;
  }

  const findNext = (stretch: FilmStretch) => {
    const { stretches } = filmRef.current;
    return stretches[stretches.indexOf(stretch) + 1];
  };

  /** In the film, until the end of a stretch. */
  const getRestMs = (stretch: FilmStretch) => (stretch.endMs - getPositionMs()) / stretch.speed;

  function isAtEnd(): boolean {
    const stretch = findStretch();
    return stretch !== null && !findNext(stretch) && getRestMs(stretch) <= EARLY_MS + 1;
  }

  function report(seconds = getPosition()): void {
    const stretch = findStretch();
    // A picture on which the film was paused may have come just before the stretch, once the edit has
    // changed. What begins with the stretch would count as not there yet.
    const earliest = (stretch?.startMs ?? 0) / 1000;
    const position = stretch && isAtEnd() ? stretch.endMs / 1000 : Math.max(seconds, earliest);
    currentTimeRef.current = 1000 * position;
    options.onTimeUpdate(position, stretch);
  }

  function reportNowAndThen(seconds: number): void {
    currentTimeRef.current = 1000 * seconds;
    if (now() - lastReportMs < REPORT_INTERVAL_MS) return;
    lastReportMs = now();
    report(seconds);
  }

  function jumpTo({ stretch, sourceMs }: FilmPlace): void {
    refreshedSeconds = null;
    stretchRef.current = stretch;
    shownSeconds = null;
    options.shouldSnapPausedFrameRef.current = true;
    // After the film's last picture the recording may have more, which must not be shown.
    const isCutOff = !findNext(stretch) && stretch.endMs < filmRef.current.recordingMs;
    const shownMs = isCutOff ? Math.min(sourceMs, stretch.endMs - 1) : sourceMs;
    if (videos.jumpTo(shownMs / 1000)) {
      wantedSeconds = null;
      moveOn();
      options.scrubbing.rest();
      // Only the element that has been left may still be seeking, and nobody hears it any more.
      isSeekingRef.current = false;
    } else {
      moveTo(shownMs / 1000);
    }
    report();
  }

  function rest(): void {
    isPlayingRef.current = false;
    options.onPlayStateChange(false);
    cancel();
    fastForward.reset();
  }

  /**
   * Jumps for the user, or to the end. When the other element takes over there, nobody hears any more
   * that the one before was just paused.
   */
  function seek(place: FilmPlace): void {
    jumpTo(place);
    if (isPlayingRef.current && videos.current.paused) rest();
    schedule();
  }

  /** Lets the other element wait where the film jumps to next. */
  function awaitJoint(): void {
    const next = findNextJoint(filmRef.current, findStretch());
    if (next) videos.await(next.startMs / 1000);
  }

  /** Goes on behind a stretch that has been played. Whether the film has jumped or ended there. */
  function leavePlayedStretch(): boolean {
    const stretch = findStretch();
    if (!stretch || (getRestMs(stretch) > EARLY_MS && !videos.current.ended)) return false;
    const next = findNext(stretch);
    if (next?.run === stretch.run) {
      stretchRef.current = next;
      return false;
    }
    if (next) {
      jumpTo({ stretch: next, sourceMs: next.startMs });
    } else if (stretch.endMs < filmRef.current.recordingMs) {
      // A recording stops by itself at its last picture. When its end was cut off, the element has
      // to be paused and moved back.
      videos.current.pause();
      if (getRestMs(stretch) < 0) seek({ stretch, sourceMs: stretch.endMs });
    }
    return true;
  }

  function tick(mediaTime = videos.current.currentTime): void {
    const hasJumped = leavePlayedStretch();
    const video = videos.current;
    const stretch = findStretch();
    enablePreservesPitch(video);
    setPlaybackRate(video, stretch?.speed ?? 1);
    if (!hasJumped) {
      // After a jump the presented picture may be one that began before the stretch.
      const isFromBefore = stretch && 1000 * mediaTime < stretch.startMs;
      reportNowAndThen(isFromBefore ? video.currentTime : mediaTime);
      shownSeconds = isFromBefore ? null : mediaTime;
      // A still picture isn't skipped: an element that is moved on before it has shown a picture
      // never shows one.
      const aheadMs = isStill ? null : fastForward.findPosition(getPositionMs(), stretch);
      if (aheadMs !== null) video.currentTime = aheadMs / 1000;
    }
    schedule();
  }

  /**
   * An element's clock stands still until a sound device that slept, such as a headset, has woken up;
   * its pictures don't wait. Playback that is paused meanwhile stays where the user saw it.
   */
  function stayAtPicture(): void {
    if (shownSeconds === null) return;
    const leadMs = 1000 * shownSeconds - getPositionMs();
    if (leadMs > LEAD_MS * (findStretch()?.speed ?? 1)) moveTo(shownSeconds);
  }

  function schedule(): void {
    cancel();
    const video = videos.current;
    if (video.paused || video.ended) return;
    awaitJoint();
    const stretch = findStretch();
    const restMs = stretch ? getRestMs(stretch) - EARLY_MS : Number.POSITIVE_INFINITY;
    if (stretch) {
      const place = { stretch, sourceMs: getPositionMs() };
      options.sound.hear(video, getRestOfRunMs(filmRef.current, place) / 1000);
    }
    // The timer also ends the stretch, because the next picture may come too late for that.
    clockTimer = setTimeout(followClock, Math.min(restMs, isStill ? FRAME_MS : STILL_MS));
    if (video.requestVideoFrameCallback) {
      const id = video.requestVideoFrameCallback((_now, { mediaTime }) => {
        frameCallback = null;
        // During a still picture the film follows the element's clock. The picture's own time would
        // be a step back.
        const seconds = isStill ? video.currentTime : mediaTime;
        isStill = false;
        tick(seconds);
      });
      frameCallback = { video, id };
      return;
    }
    timeUpdateAnimationRef.current = requestAnimationFrame(() => {
      timeUpdateAnimationRef.current = null;
      tick();
    });
  }

  function followClock(): void {
    isStill = true;
    tick();
  }

  function cancel(): void {
    clearTimeout(clockTimer);
    if (frameCallback) frameCallback.video.cancelVideoFrameCallback?.(frameCallback.id);
    if (timeUpdateAnimationRef.current !== null) {
      cancelAnimationFrame(timeUpdateAnimationRef.current);
    }
    frameCallback = null;
    timeUpdateAnimationRef.current = null;
  }

  return {
    dispose() {
      cancel();
      clearTimeout(patienceTimer);
      clearTimeout(restTimer);
    },
    seek,
    rewind() {
      const [first] = filmRef.current.stretches;
      if (first && isAtEnd()) jumpTo({ stretch: first, sourceMs: first.startMs });
    },
    handlePlay() {
      if (!options.allowPlaybackRef.current) {
        // Pauses again when the element was started by something else than the editor, such as a
        // media key.
        videos.current.pause();
        return;
      }
      isPlayingRef.current = true;
      refreshedSeconds = null;
      moveOn();
      options.onPlayStateChange(true);
      fastForward.reset();
      schedule();
    },
    handlePause() {
      // The recording is over, but the film may go on with an earlier part of it.
      if (videos.current.ended && leavePlayedStretch() && !isAtEnd()) {
        videos.current.play().catch(() => {});
        return;
      }
      rest();
      stayAtPicture();
      report();
    },
    handleSeeking() {
      isSeekingRef.current = true;
      shownSeconds = null;
      options.shouldSnapPausedFrameRef.current = true;
      const stretch = findStretch();
      const positionMs = getPositionMs();
      const isElsewhere =
        !stretch ||
        positionMs < stretch.startMs - POSITION_TOLERANCE_MS ||
        positionMs > stretch.endMs;
      // The element was moved by something else than the editor.
      if (isElsewhere) {
        stretchRef.current =
          findPlaceOfSource(filmRef.current, positionMs, stretch)?.stretch ?? null;
      }
      report();
    },
    handleSeeked() {
      if (isDragging || moveOn()) return;
      isSeekingRef.current = false;
      options.scrubbing.rest();
      const place = findPlaceOfSource(filmRef.current, getPositionMs(), findStretch());
      const isCutOut =
        place && Math.abs(place.sourceMs - getPositionMs()) > POSITION_TOLERANCE_MS && !isAtEnd();
      if (isCutOut) jumpTo(place);
      else report();
      clearTimeout(restTimer);
      restTimer = setTimeout(awaitJoint, REST_MS);
    },
    handleFilmChange() {
      if (!isPlayingRef.current) report();
      schedule();
    },
    async refreshFrame() {
      refreshedSeconds = getPosition();
      await refreshVideoFrame(videos.current, stretchRef.current);
      refreshedSeconds = null;
    },
  };
}
