import { findPlaceBackwards, findPlaceOnTimeline, placeToTimelineMs } from '../../mediaTiming/film';
import type { EditorStores } from '../document/editorStores';
import type { TimelineProjection } from '../document/timelineProjection';
import type { SourceAudioPreview } from '../sound/createSourceAudioPreview';

const SKIP_SECONDS = 5;
/** A marker that is this close to the playhead counts as reached. */
const REACHED_MS = 50;

interface SeekOptions {
  pause?: boolean;
  /** The user steps back, also over a gap. */
  isBack?: boolean;
  /** The timeline shows where the playhead goes: nobody has pointed at the place there. */
  isRevealed?: boolean;
}

export function createPlaybackCommands(
  { parts, ui }: Pick<EditorStores, 'parts' | 'ui'>,
  projection: TimelineProjection,
  audio: Pick<SourceAudioPreview, 'pauseSourceAudioPreview'>,
) {
  const getPreview = () => parts.videoPlaybackRef.current;
  const getKeyframeTimes = () =>
    (parts.timelineRef.current?.keyframes ?? []).map((keyframe) => keyframe.time);

  const startPlayback = async () => {
    try {
      await getPreview()?.play();
    } catch {
      // Paused again before it has started.
    }
  };

  const pausePlayback = () => {
    audio.pauseSourceAudioPreview();
    getPreview()?.pause();
  };

  /** Seconds of the timeline. */
  const handleSeek = (
    timelineSeconds: number,
    { pause = false, isBack = false, isRevealed = false }: SeekOptions = {},
  ) => {
    const preview = getPreview();
    const findPlace = isBack ? findPlaceBackwards : findPlaceOnTimeline;
    const place = findPlace(projection.film, 1000 * timelineSeconds);
    if (!preview?.video || !place) return;
    if (pause && !preview.video.paused) pausePlayback();
    preview.seek(place);
    // A film that plays goes on from there.
    const isGoingBack = isBack && preview.video.paused;
    if (isRevealed) parts.timelineRef.current?.reveal(placeToTimelineMs(place), isGoingBack);
  };

  return {
    startPlayback,
    /** Pauses at the playhead: what is told to pause plays on for a moment, on a busy machine for seconds. */
    pauseAtPlayhead() {
      const preview = getPreview();
      const { playedPlace } = projection;
      const isAtRest = preview?.video?.paused && !ui.getState().isPlaying;
      if (isAtRest || !playedPlace) return;
      pausePlayback();
      preview?.seek(playedPlace);
    },
    togglePlayPause() {
      const video = getPreview()?.video;
      if (!video) return;
      if (video.paused || video.ended) void startPlayback();
      else pausePlayback();
    },
    handleSeek,
    handleTimelineSeek: (timelineSeconds: number, options?: Omit<SeekOptions, 'pause'>) =>
      handleSeek(timelineSeconds, { ...options, pause: true }),
    handlePreviewSkipBack() {
      const playheadMs = projection.timelinePlayheadTime * 1000;
      const before = getKeyframeTimes().filter((time) => time < playheadMs - REACHED_MS);
      handleSeek(
        before.length > 0
          ? Math.max(...before) / 1000
          : Math.max(0, projection.timelinePlayheadTime - SKIP_SECONDS),
        { isBack: true, isRevealed: true },
      );
    },
    handlePreviewSkipForward() {
      const playheadMs = projection.timelinePlayheadTime * 1000;
      const after = getKeyframeTimes().filter((time) => time > playheadMs + REACHED_MS);
      handleSeek(
        after.length > 0
          ? Math.min(...after) / 1000
          : Math.min(projection.timelineDuration, projection.timelinePlayheadTime + SKIP_SECONDS),
        { isRevealed: true },
      );
    },
  };
}

export type PlaybackCommands = ReturnType<typeof createPlaybackCommands>;
