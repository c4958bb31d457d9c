import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { findPlaceOfSource, placeToTimelineMs, timelineMsToOutputMs } from '../../mediaTiming/film';
import type { AppearanceSettings } from '../../project/editFields';
import { DEFAULT_WALLPAPER } from '../../project/wallpapers';
import { frameEffectMetrics } from '../../scene/frame/frameEffects';
import {
  type Background,
  backgroundStyle,
  loadBackground,
  resolveBackground,
} from '../../scene/frame/resolveBackground';
import { openMedia } from '../../scene/media/MediaDemuxer';
import { followRecording, PLAYING_DRIFT_SECONDS } from './playback/followRecording';
import type { PreviewCells } from './previewCells';
import type { PreviewView, PreviewViewStore } from './previewView';

interface PreviewBackgroundProps {
  look: Pick<AppearanceSettings, 'wallpaper' | 'backgroundBlur'>;
  cells: PreviewCells;
  view: PreviewViewStore;
  onError(): void;
}

/** The wallpaper, colour or moving picture behind the framed video. */
export function PreviewBackground({ look, cells, view, onError }: PreviewBackgroundProps) {
  const { background, replaceVideo } = useBackground(look.wallpaper, onError);
  const viewportWidth = useStore(view, (state) => state.layout?.stageSize.width ?? 640);
  const { backgroundBlurPx, backgroundOverscanPx } = frameEffectMetrics({
    viewportWidth,
    backgroundBlur: look.backgroundBlur,
  });
  if (!background) return null;
  return (
    <div
      className="absolute overflow-hidden"
      style={{
        inset: -backgroundOverscanPx,
        filter: backgroundBlurPx > 0 ? `blur(${backgroundBlurPx}px)` : undefined,
        ...backgroundStyle(background),
      }}
    >
      {background.kind === 'video' && (
        <BackgroundVideo
          key={background.value}
          source={background.value}
          cells={cells}
          view={view}
          onError={replaceVideo}
        />
      )}
    </div>
  );
}

function useBackground(wallpaper: string, onError: () => void) {
  const [background, setBackground] = useState<Background | null>(null);
  const report = useEffectEvent(onError);
  useEffect(() => {
    let isCurrent = true;
    const show = (resolved: Background) => {
      if (isCurrent) setBackground(resolved);
    };
    resolveBackground(wallpaper)
      .then(async (resolved) => {
        await loadBackground(resolved);
        show(resolved);
      })
      .catch(() => {
        if (isCurrent) report();
        resolveBackground(DEFAULT_WALLPAPER).then(show);
      });
    return () => {
      isCurrent = false;
    };
  }, [wallpaper]);

  /** A video tells only while it is shown that it can't be played. */
  const replaceVideo = async () => {
    onError();
    const other = await resolveBackground(DEFAULT_WALLPAPER);
    setBackground((shown) => (shown === background ? other : shown));
  };
  return { background, replaceVideo };
}

interface BackgroundVideoProps extends Omit<PreviewBackgroundProps, 'look'> {
  source: string;
}

/** Null until it is known. */
function usePictureEnd(source: string): number | null {
  const [seconds, setSeconds] = useState<number | null>(null);
  useEffect(() => {
    let isCurrent = true;
    const find = async () => {
      const media = await openMedia(source);
      try {
        return await media.findPictureEnd();
      } finally {
        media.destroy();
      }
    };
    find()
      .then((end) => isCurrent && setSeconds(end))
      // The browser plays a few files that the demuxer can't read.
      .catch(() => {});
    return () => {
      isCurrent = false;
    };
  }, [source]);
  return seconds;
}

function BackgroundVideo({ source, cells, view, onError }: BackgroundVideoProps) {
  const videoRef = useRef<HTMLVideoElement>(null);
  const lastTimeRef = useRef<number | null>(null);
  const { currentTimeMs, isPlaying } = useStore(view, useShallow(selectTime));
  const pictureEnd = usePictureEnd(source);

  const follow = () => {
    const video = videoRef.current;
    if (!(video && video.duration > 0)) return;
    // The background isn't part of the recording, so cuts and speeds don't change it.
    const { current: film } = cells.filmRef;
    const place = findPlaceOfSource(film, currentTimeMs, cells.stretchRef.current);
    const time = place ? timelineMsToOutputMs(film, placeToTimelineMs(place)) / 1000 : 0;
    const length = pictureEnd || video.duration;
    const looped = time % length;
    // It starts anew by itself, unless its sound goes on behind its pictures. A moment before or after
    // that, it is in step all the same.
    const awaySeconds = Math.abs(video.currentTime - looped);
    const isAtSeam =
      isPlaying && video.currentTime < length && awaySeconds > length - PLAYING_DRIFT_SECONDS;
    followRecording(video, {
      target: isAtSeam ? video.currentTime : looped,
      time,
      lastTime: lastTimeRef.current,
      isPlaying,
      speed: 1,
    });
    lastTimeRef.current = time;
  };
  const followTime = useEffectEvent(follow);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it follows the time
  useEffect(followTime, [currentTimeMs, isPlaying, pictureEnd]);

  return (
    <video
      ref={videoRef}
      src={source}
      crossOrigin="anonymous"
      muted
      loop
      playsInline
      aria-hidden
      // HEVC may have sound that can be played, and no picture.
      onLoadedMetadata={({ currentTarget }) => (currentTarget.videoWidth ? follow() : onError())}
      // The time may have moved on while it was looking for a place.
      onSeeked={follow}
      onError={onError}
      // Videos are drawn from one whole pixel to another, which can end before the frame does.
      className="absolute -inset-px size-[calc(100%+2px)] max-w-none object-cover"
    />
  );
}

function selectTime({ currentTimeMs, isPlaying }: PreviewView) {
  return { currentTimeMs, isPlaying };
}
