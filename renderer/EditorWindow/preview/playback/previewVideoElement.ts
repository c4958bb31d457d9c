import { say } from '../../../locales/say';
import type { FilmStretch } from '../../../mediaTiming/film';
import { clampMediaTime } from '../../../scene/frame/mediaFrames';
import type { PreviewCells } from '../previewCells';
import type { PreviewViewStore } from '../previewView';

interface PreviewVideoOptions {
  video: HTMLVideoElement;
  cells: PreviewCells;
  view: PreviewViewStore;
  /** Where the editor stands, in source seconds, when the recording has been loaded. */
  getStartTime(): number;
  onDurationChange(seconds: number): void;
  onError(message: string): void;
  /** The file holds no more than what has been played. */
  onBreak(): void;
  /** The file has no picture that the browser can show. */
  onUnplayable(message: string): void;
}

/** Far beyond every recording, but still a position that a media element accepts. */
const BEYOND_THE_END_SECONDS = 1e7;

/**
 * Takes a recording from its loading to its first picture, parked where the editor stands. Returns the
 * way to stop.
 */
export function watchPreviewVideo(options: PreviewVideoOptions): () => void {
  const { video, cells, view } = options;
  let isParked = false;

  function park(): void {
    const { duration } = video;
    // A file without a known duration gets one after a seek to its end.
    if (!Number.isFinite(duration)) {
      if (video.currentTime < duration) video.currentTime = BEYOND_THE_END_SECONDS;
      return;
    }
    options.onDurationChange(duration);
    if (isParked) return;
    isParked = true;
    const time = clampMediaTime(options.getStartTime(), duration);
    cells.currentTimeRef.current = 1000 * time;
    view.setState({ currentTimeMs: 1000 * time });
    // The user may already have asked for it to play.
    if (!cells.allowPlaybackRef.current) video.pause();
    video.currentTime = time;
  }

  function checkPicture(): void {
    if (!isParked || video.seeking || !video.videoWidth) return;
    if (video.readyState < video.HAVE_CURRENT_DATA) return;
    const videoSize = { width: video.videoWidth, height: video.videoHeight };
    view.setState({ isVideoReady: true, videoSize });
  }

  function start(): void {
    if (video.videoWidth) park();
    else options.onUnplayable(say('editor.messages.noPicture'));
  }

  const handlers = {
    loadedmetadata: start,
    durationchange: park,
    loadeddata: checkPicture,
    canplay: checkPicture,
    seeked: checkPicture,
    error() {
      const { error, currentTime } = view.getState().video ?? video;
      // The other element has failed, which only waits for the film to get there.
      if (!error) return;
      if (error.code === MediaError.MEDIA_ERR_DECODE && currentTime > 0) return options.onBreak();
      const isUnplayable = error.code === MediaError.MEDIA_ERR_SRC_NOT_SUPPORTED;
      const report = isUnplayable ? options.onUnplayable : options.onError;
      report(say('editor.messages.videoNotLoaded', { reason: describeMediaError(error) }));
    },
  };
  for (const [event, handler] of Object.entries(handlers)) video.addEventListener(event, handler);
  if (video.readyState >= video.HAVE_METADATA) start();
  checkPicture();
  return () => {
    for (const [event, handler] of Object.entries(handlers)) {
      video.removeEventListener(event, handler);
    }
    view.setState({ isVideoReady: false });
  };
}

function describeMediaError(error: MediaError): string {
  switch (error.code) {
    case 2:
      return say('editor.messages.networkError');
    case 3:
      return say('editor.messages.decodeError');
    case 4:
      return say('editor.messages.unknownFormat');
    default:
      return error.message || `code ${error.code}`;
  }
}

const REFRESH_TIMEOUT_MS = 500;

/**
 * A position next to this one that shows another frame, or the same one presented anew. In front of
 * `start` the film shows something else.
 */
export function neighbouringPosition(time: number, duration: number, start = 0): number {
  const length = Number.isFinite(duration) ? duration : 0;
  const step = length > 0 ? Math.min(1 / 120, length / 1000) : 1 / 120;
  if (time > start + step) return time - step;
  return length > 0 ? Math.min(length, time + step) : time + step;
}

/** Makes a paused element present its current frame anew, unless it is played or sought meanwhile. */
export async function refreshVideoFrame(
  video: HTMLVideoElement,
  played?: FilmStretch | null,
): Promise<void> {
  const time = video.currentTime;
  const neighbour = neighbouringPosition(time, video.duration, (played?.startMs ?? 0) / 1000);
  if (Number.isNaN(time) || Math.abs(neighbour - time) < 1e-6) return;
  await seek(video, neighbour);
  const isThere = Math.abs(video.currentTime - neighbour) < 0.001;
  if (video.paused && isThere) await seek(video, time);
}

/**
 * Also settles when a damaged file never finishes seeking, so that its caller doesn't wait forever.
 */
function seek(video: HTMLVideoElement, time: number): Promise<void> {
  return new Promise((resolve) => {
    const done = () => {
      clearTimeout(timer);
      video.removeEventListener('seeked', done);
      resolve();
    };
    const timer = setTimeout(done, REFRESH_TIMEOUT_MS);
    video.addEventListener('seeked', done);
    video.currentTime = time;
  });
}
