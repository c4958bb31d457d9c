/*
 * Ties the media element, its playback, its sound and the canvas to the life of one component. The
 * parts meet in shared cells, a view store and refs, which keep their identity across renders, so
 * the effects are set up once and not on every render. The recording is watched first; once the
 * store says that it is ready, the playback controller is built and the stage gets the video. From
 * then on playback writes time, play state and the current element into the store, and the
 * editor's callbacks are told as well.
 */
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { say } from '../../locales/say';
import { SoundChannel } from '../../scene/audio/SoundChannel';
import { breaksOff } from '../../scene/media/breaksOff';
import { duplicateVideo, MediaRelay } from '../../scene/media/MediaRelay';
import type { PreviewPlayerProps } from './PreviewPlayerProps';
import { type PreviewElements, PreviewStage, type PreviewSubject } from './painting/PreviewStage';
import { createPlaybackController, type PlaybackController } from './playback/playbackController';
import { watchPreviewVideo } from './playback/previewVideoElement';
import { reportMotion } from './playback/reportMotion';
import { Scrubbing } from './playback/Scrubbing';
import { createPreviewCells, type PreviewCells } from './previewCells';
import { createPreviewView, type PreviewViewStore } from './previewView';

export interface Preview {
  cells: PreviewCells;
  view: PreviewViewStore;
  hostRef: RefObject<HTMLDivElement | null>;
  /** The element that is seen and heard. */
  videoRef: RefObject<HTMLVideoElement | null>;
  /** Null until the recording is there. */
  controllerRef: RefObject<PlaybackController | null>;
  stageRef: RefObject<PreviewStage | null>;
  /** The recording's own track. */
  sound: SoundChannel;
}

/** Runs the media element, its playback and the canvas for as long as the player is mounted. */
export function usePreview(props: PreviewPlayerProps, subject: PreviewSubject): Preview {
  // Made in a state initialiser, so they exist once per mount. The effects below list them as
  // dependencies and would start over if they were replaced.
  const [parts] = useState(() => ({
    cells: createPreviewCells(),
    view: createPreviewView(),
    sound: new SoundChannel(),
  }));
  const hostRef = useRef<HTMLDivElement>(null);
  const videoRef = useRef<HTMLVideoElement>(null);
  const controllerRef = useRef<PlaybackController>(null);
  const stageRef = useRef<PreviewStage>(null);
  // This object is new on every render. The hooks below therefore take it apart and depend on its
  // members, not on the object itself.
  const preview = { ...parts, hostRef, videoRef, controllerRef, stageRef };
  useRecording(preview, props);
  usePlayback(preview, props);
  useSound(preview, props.volume);
  useStage(preview, props, subject);
  return preview;
}

function useRecording({ cells, view, videoRef }: Preview, props: PreviewPlayerProps): void {
  // Effect events call the latest callback from the props without being dependencies, so a parent
  // that passes new functions doesn't restart the watching.
  const getStartTime = useEffectEvent(props.getStartTime);
  const onDurationChange = useEffectEvent(props.onDurationChange);
  const onError = useEffectEvent(props.onError);
  const onBreak = useEffectEvent(props.onBreak);
  const onUnplayable = useEffectEvent(props.onUnplayable);
  const onReadyChange = useEffectEvent(props.onPreviewReadyChange);
  const onWarning = useEffectEvent(props.onWarning);
  const isVideoReady = useStore(view, (state) => state.isVideoReady);

  useEffect(() => {
    const video = videoRef.current!;
    const callbacks = { getStartTime, onDurationChange, onError, onBreak, onUnplayable };
    return watchPreviewVideo({ video, cells, view, ...callbacks });
  }, [cells, view, videoRef]);

  useEffect(() => {
    onReadyChange(isVideoReady);
    if (!isVideoReady) return;
    // The picture would stand still from there on, without a word.
    breaksOff(videoRef.current!.src).then(
      (isIncomplete) => isIncomplete && onWarning(say('editor.messages.incompleteVideo')),
      () => {},
    );
  }, [isVideoReady, videoRef]);
}

function usePlayback(preview: Preview, props: PreviewPlayerProps): void {
  const { cells, view, videoRef, controllerRef, stageRef, sound } = preview;
  const onTimeUpdate = useEffectEvent(props.onTimeUpdate);
  const onPlayStateChange = useEffectEvent(props.onPlayStateChange);
  const isVideoReady = useStore(view, (state) => state.isVideoReady);
  const { film } = props;

  useEffect(() => reportMotion(view), [view]);

  useEffect(() => {
    // The cell is filled before the controller is told, since the call itself carries no film.
    // Before the recording is ready there is no controller, and the cell alone keeps the film for
    // it.
    cells.filmRef.current = film;
    controllerRef.current?.handleFilmChange();
  }, [cells, controllerRef, film]);

  useEffect(() => {
    if (!isVideoReady) return;
    // The handlers name `controller` before it is declared. That works because they run only on
    // events, and `listen(first)` comes after the declaration.
    const handlers = {
      play: () => controller.handlePlay(),
      pause: () => controller.handlePause(),
      ended: () => controller.handlePause(),
      seeking: () => controller.handleSeeking(),
      seeked: () => controller.handleSeeked(),
    };
    // One signal removes these listeners from the first element and from each duplicate.
    const listening = new AbortController();
    const listen = (video: HTMLVideoElement) => {
      for (const [event, handler] of Object.entries(handlers)) {
        // Both elements carry the listeners, but only the current one may speak for the film. A
        // pause of the element that has just been replaced would otherwise look like a pause of
        // the film.
        const handleIfSeen = () => {
          if (video === videos.current) handler();
        };
        video.addEventListener(event, handleIfSeen, { signal: listening.signal });
      }
    };
    // Kept apart from `videoRef`, which moves on to another element when the relay changes over.
    const first = videoRef.current!;
    const videos = new MediaRelay(first, {
      createOther() {
        const other = duplicateVideo(first);
        listen(other);
        // An error of the duplicate is raised again on the first element, the one that
        // `watchPreviewVideo` was given.
        other.addEventListener('error', () => first.dispatchEvent(new Event('error')));
        sound.add(other);
        return other;
      },
      onChanged(video) {
        videoRef.current = video;
        view.setState({ video });
      },
    });
    const scrubbing = new Scrubbing(first.src, {
      view,
      // The stage belongs to another effect and may be missing or replaced, so it is looked up at
      // each picture.
      show: (picture) => stageRef.current?.showScrubbed(picture),
    });
    const controller = createPlaybackController({
      ...cells,
      videos,
      scrubbing,
      sound,
      // The controller counts in seconds, the store in milliseconds: 1.5 becomes 1500. Without a
      // stretch the passage is 0.
      onTimeUpdate(seconds, stretch) {
        view.setState({ currentTimeMs: 1000 * seconds, passage: stretch?.passage ?? 0 });
        onTimeUpdate(seconds, stretch);
      },
      onPlayStateChange(isPlaying) {
        view.setState({ isPlaying });
        onPlayStateChange(isPlaying);
      },
    });
    controllerRef.current = controller;
    listen(first);
    // The user may have started playing before the first picture was there.
    if (!first.paused) controller.handlePlay();
    return () => {
      // Emptied first, so that a film change can't reach a disposed controller.
      controllerRef.current = null;
      controller.dispose();
      scrubbing.close();
      listening.abort();
      videos.reset();
      // The next run has to start from the first element again. A ref that is already empty, as
      // after unmounting, stays empty.
      if (videoRef.current) videoRef.current = first;
    };
  }, [cells, view, videoRef, controllerRef, stageRef, sound, isVideoReady]);
}

function useSound({ videoRef, sound }: Preview, volume: number): void {
  useEffect(() => {
    sound.add(videoRef.current!);
    return () => sound.close();
  }, [sound, videoRef]);

  // Apart from the effect above, so that a new volume doesn't close the channel.
  useEffect(() => sound.setVolume(volume), [sound, volume]);
}

function findElements(host: HTMLElement, video: HTMLVideoElement): PreviewElements {
  // Relies on the markup: the video's parent is the picture, and the parent of that is the camera.
  // An element put in between would shift both.
  const picture = video.parentElement!;
  return { host, picture, camera: picture.parentElement! };
}

function useStage(preview: Preview, props: PreviewPlayerProps, subject: PreviewSubject): void {
  const { cells, view, hostRef, videoRef, stageRef } = preview;
  const { look, film, zoomRegions, cursorTelemetry, showCursor, isChoosingFocus } = subject;
  // Held twice: the ref serves callbacks that need the stage at once, while the state makes the
  // effects below run again when a stage appears.
  const [stage, setStage] = useState<PreviewStage | null>(null);
  const onWarning = useEffectEvent(props.onWarning);
  // Gives a new stage the current subject without making the subject a dependency, which would
  // rebuild the stage at each change.
  const getSubject = useEffectEvent(() => subject);
  const isVideoReady = useStore(view, (state) => state.isVideoReady);

  useEffect(() => {
    const started = new PreviewStage({
      elements: findElements(hostRef.current!, videoRef.current!),
      cells,
      view,
      subject: getSubject(),
      onWarning,
    });
    stageRef.current = started;
    setStage(started);
    started.start();
    return () => {
      stageRef.current = null;
      started.destroy();
    };
  }, [cells, view, hostRef, videoRef, stageRef]);

  useEffect(() => {
    // The fields are listed one by one, so a new subject object with the same values causes no
    // call.
    stage?.show({ look, film, zoomRegions, cursorTelemetry, showCursor, isChoosingFocus });
  }, [stage, look, film, zoomRegions, cursorTelemetry, showCursor, isChoosingFocus]);

  useEffect(() => {
    // What `bindVideo` returns becomes the effect's cleanup, which runs before another stage is
    // bound or when the video stops being ready.
    if (isVideoReady) return stage?.bindVideo(videoRef.current!);
  }, [stage, isVideoReady, videoRef]);
}
