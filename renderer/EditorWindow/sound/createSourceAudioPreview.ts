/*
 * Computes from the stores what the preview should sound like, and drives the audio engine with
 * it. While connected, a change of the timeline, the interface state, the sidecars or the measured
 * gains builds a new moment from the film, the video's clock and the track levels, and hands it to
 * the engine. The getters read the same sources on demand, so they also work before `connect`. The
 * engine and the sidecar store are shared by all of it, and stopping ends the subscriptions before
 * it closes the players.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import { say } from '../../locales/say';
import {
  findNextJoint,
  getRestOfRunMs,
  placeToTimelineMs,
  timelineMsToOutputMs,
} from '../../mediaTiming/film';
import type {
  AudioRegion,
  SourceAudioTrackId,
  SourceAudioTrackSettings,
} from '../../project/types';
import { levelGain } from '../../scene/audio/audioGains';
import { buildAudioMixPlan } from '../../scene/audio/audioMixPlan';
import { getClipTrackSettings } from '../../scene/audio/clipTrackSettings';
import { listClipSpans, listPlayedSpans } from '../../scene/audio/playedSpans';
import { sourceAudioTrackKind } from '../../scene/audio/sourceAudioPaths';
import { extractLocalSourcePath } from '../../scene/media/mediaReferences';
import { describeError, firstNonEmptyLine } from '../document/describeError';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { isDeepEqual } from '../document/isDeepEqual';
import { getCurrentSourcePath } from '../document/projectSnapshot';
import { rememberLatest, type TimelineProjection } from '../document/timelineProjection';
import type { SourceAudioTrackMeta } from '../document/timelineStore';
import {
  type AudioSidecars,
  followAudioSidecars,
  NO_AUDIO_SIDECARS,
  SOUND_WARNING_MS,
} from './audioSidecars';
import { createMeasuredGains, type MeasuredFiles } from './measuredGains';
import { PreviewAudioEngine } from './PreviewAudioEngine';
import { changeSelectedClipLevel } from './sourceTrackSettings';

/**
 * The sound of the edit as the preview plays it, beside the video's own track. What is read here is
 * computed from the stores, `sidecars` and `measuredGains`; the same object comes back until they
 * change.
 */
export interface SourceAudioPreview {
  readonly sidecars: StoreApi<AudioSidecars>;
  readonly measuredGains: StoreApi<MeasuredFiles>;
  readonly sourceAudioFallbackPaths: readonly string[];
  readonly sourceAudioFallbackStartDelayMsByPath: Readonly<Record<string, number>>;
  /** The files that the preview plays. */
  readonly previewSourceAudioFallbackPaths: readonly string[];
  readonly shouldMutePreviewVideo: boolean;
  /** The gain of the video's own track. */
  readonly embeddedSourcePreviewGain: number;
  /**
   * Null when no clip is being played at the current place.
   */
  readonly activeClipIdAtCurrentTime: string | null;
  readonly isCurrentClipMuted: boolean;
  readonly activeSourceAudioTrackSettings: SourceAudioTrackSettings;
  readonly selectedClipSourceAudioTrackSettings: SourceAudioTrackSettings;
  getSourceAudioTrackSettingsForClip(clipId: string | null): SourceAudioTrackSettings;
  getSourceTrackPreviewGain(path: string): number;
  onSelectedClipSourceAudioTrackVolumeChange(trackId: SourceAudioTrackId, volume: number): void;
  onSelectedClipSourceAudioTrackNormalizeChange(
    trackId: SourceAudioTrackId,
    normalize: boolean,
  ): void;
  /** How long the file of an added sound is, in seconds; 0 while that isn't known. */
  getAddedSoundDuration(region: AudioRegion): number;
  /** Told by the timeline, which shows the tracks. */
  onSourceAudioTracksMetaChange(tracks: readonly SourceAudioTrackMeta[]): void;
  pauseSourceAudioPreview(): void;
  /** Starts to follow the document; returns the way to stop. */
  connect(): () => void;
}

/** How often to look whether the video has started. */
const LOOK_AGAIN_MS = 10;

export function createSourceAudioPreview({
  stores,
  projection,
  notify,
  createElement,
}: {
  stores: Pick<EditorStores, 'project' | 'timeline' | 'ui' | 'parts'>;
  projection: TimelineProjection;
  notify: Notify;
  createElement?(): HTMLAudioElement;
}): SourceAudioPreview {
  const { timeline, ui } = stores;
  const sidecars = createStore<AudioSidecars>(() => NO_AUDIO_SIDECARS);
  const planFor = rememberLatest(buildAudioMixPlan);
  const getPlan = () => planFor(getCurrentSourcePath(stores), sidecars.getState().paths);
  // Null as well when the plan mutes the video's own track: separate files take its place then,
  // and a copy of it would sound on top of them.
  const getOwnSoundCopy = () =>
    getPlan().muteEmbeddedPreview ? null : sidecars.getState().ownSoundCopy;
  const gains = createMeasuredGains();
  const getActiveClip = () => projection.playedPlace?.stretch.clip ?? null;
  // The settings of the clip being played; where there is none, those of the selected clip.
  // `activeSourceAudioTrackSettings` has no such fallback and passes null instead.
  const getHeardSettings = () => {
    const state = timeline.getState();
    return getClipTrackSettings(state, getActiveClip()?.id ?? state.selectedClipId);
  };

  // The measured gain is passed as a function, because asking for it starts to read the file. It
  // is needed only if `levelGain` calls it.
  const getTrackGain = (trackId: SourceAudioTrackId, path: string) =>
    levelGain(getHeardSettings()[trackId], () => {
      const clip = getActiveClip();
      // Measured over the spans of the clip being played, or over none without a clip. The refresh
      // key is the version, so a file that may have been written anew is measured again.
      return gains.get(path, clip ? listClipSpans(projection.film, clip) : [], {
        version: timeline.getState().sourceAudioFallbackRefreshKey,
        startDelayMs: sidecars.getState().startDelayMsByPath[path],
      });
    });

  const engine = new PreviewAudioEngine({
    createElement,
    onError(path, error) {
      const { paths, ownSoundCopy } = sidecars.getState();
      // The copy of the recording's own sound isn't among `paths`, but belongs to the recording
      // too, so its failure isn't told as that of an added sound.
      const isSidecar = paths.includes(path) || path === ownSoundCopy;
      const reason = { error: firstNonEmptyLine(describeError(error)) };
      const text = isSidecar
        ? say('editor.messages.companionSoundFailed', reason)
        : say('editor.messages.addedSoundFailed', reason);
      notify.warning(text, {
        id: `sound:${path}`,
        description: extractLocalSourcePath(path) ?? path,
        duration: SOUND_WARNING_MS,
      });
    },
  });

  // Members reach each other through `audio` and not through `this`, so that a function such as
  // `getSourceTrackPreviewGain` can be handed to the engine by itself.
  const audio: SourceAudioPreview = {
    sidecars,
    measuredGains: gains.store,
    get sourceAudioFallbackPaths() {
      return sidecars.getState().paths;
    },
    get sourceAudioFallbackStartDelayMsByPath() {
      return sidecars.getState().startDelayMsByPath;
    },
    get previewSourceAudioFallbackPaths() {
      return getPlan().playbackPaths;
    },
    // True also while the copy of the own sound plays, so that the same track can't be heard
    // twice.
    get shouldMutePreviewVideo() {
      return getPlan().muteEmbeddedPreview || getOwnSoundCopy() !== null;
    },
    get embeddedSourcePreviewGain() {
      return getTrackGain(getPlan().embeddedTrackId, getCurrentSourcePath(stores) ?? '');
    },
    get activeClipIdAtCurrentTime() {
      return getActiveClip()?.id ?? null;
    },
    get isCurrentClipMuted() {
      return getActiveClip()?.muted ?? false;
    },
    get activeSourceAudioTrackSettings() {
      return getClipTrackSettings(timeline.getState(), getActiveClip()?.id ?? null);
    },
    get selectedClipSourceAudioTrackSettings() {
      const state = timeline.getState();
      return getClipTrackSettings(state, state.selectedClipId);
    },
    getSourceAudioTrackSettingsForClip: (id) => getClipTrackSettings(timeline.getState(), id),
    // The copy stands for the video's own track and takes its gain; for other files the path tells
    // which track's settings count.
    getSourceTrackPreviewGain: (path) =>
      path === getOwnSoundCopy()
        ? audio.embeddedSourcePreviewGain
        : getTrackGain(sourceAudioTrackKind(path), path),
    onSelectedClipSourceAudioTrackVolumeChange: (trackId, volume) =>
      changeSelectedClipLevel(timeline, trackId, { volume }),
    onSelectedClipSourceAudioTrackNormalizeChange: (trackId, normalize) =>
      changeSelectedClipLevel(timeline, trackId, { normalize }),
    // A length that isn't known is `NaN`, which is falsy and so becomes 0.
    getAddedSoundDuration: (region) => engine.getAddedDuration(region) || 0,
    onSourceAudioTracksMetaChange(tracks) {
      const { sourceAudioTrackMeta, setSourceAudioTrackMeta } = timeline.getState();
      // Writing equal tracks would still notify the subscribers of the timeline, `update` among
      // them.
      if (!isDeepEqual(tracks, sourceAudioTrackMeta)) setSourceAudioTrackMeta(tracks);
    },
    pauseSourceAudioPreview: () => engine.silence(),
    connect() {
      let waiting: ReturnType<typeof setTimeout> | undefined;
      // Builds the whole moment afresh on each call, so it doesn't matter which store has changed
      // or how often it is called.
      const update = () => {
        const { isPlaying, duration, previewVolume, ...reported } = ui.getState();
        const { audioRegions, sourceAudioFallbackRefreshKey } = timeline.getState();
        // Read on each call and not kept, since the film changes with the timeline.
        const { film, playedPlace } = projection;
        // The last picture before a cut may already count as the next clip's, but the sound doesn't.
        const played = film.stretches.find((each) => each === reported.playedStretch);
        // The stretch that the preview reports counts only while the present film still contains
        // that very object; after an edit the projection's place is used.
        const stretch = played ?? playedPlace?.stretch ?? null;
        const joint = findNextJoint(film, stretch);
        // The video's clock isn't in a store, so its progress alone causes no update. It is null
        // without a preview, and the engine then waits for no video.
        const videoClock = stores.parts.videoPlaybackRef.current?.video?.currentTime ?? null;
        // The reported time is that of the last picture, which may be long ago on a busy machine.
        const currentTime = (isPlaying ? videoClock : null) ?? reported.currentTime;
        const ownSoundCopy = getOwnSoundCopy();
        // Seconds of the recording become milliseconds here: at 2.5 seconds `sourceMs` is 2500.
        // Without a stretch there is no place, and the film's time is taken at timeline moment 0.
        const place = stretch && { stretch, sourceMs: 1000 * currentTime };
        const timelineMs = place && placeToTimelineMs(place);
        // Without a stretch the sound runs at speed 1, in run 0 and with no end in sight. The rest
        // of the run and the next joint are turned from milliseconds into seconds.
        engine.update({
          isPlaying,
          videoClock,
          currentTime,
          duration,
          film,
          outputMs: timelineMsToOutputMs(film, timelineMs ?? 0),
          volume: previewVolume,
          audioRegions,
          sidecarPaths: ownSoundCopy
            ? [...audio.previewSourceAudioFallbackPaths, ownSoundCopy]
            : audio.previewSourceAudioFallbackPaths,
          startDelayMsByPath: {
            ...audio.sourceAudioFallbackStartDelayMsByPath,
            ...(ownSoundCopy && { [ownSoundCopy]: 0 }),
          },
          resourceVersion: sourceAudioFallbackRefreshKey,
          isCurrentClipMuted: audio.isCurrentClipMuted,
          getSourceTrackPreviewGain: audio.getSourceTrackPreviewGain,
          // Added files are measured without a version, so a raised refresh key doesn't have them
          // read again.
          getAddedSoundGain: (region) =>
            levelGain(region, () => gains.get(region.audioPath, listPlayedSpans(region))),
          speed: stretch?.speed ?? 1,
          run: stretch?.run ?? 0,
          restOfRun: place ? getRestOfRunMs(film, place) / 1000 : Number.POSITIVE_INFINITY,
          nextJoint: joint && joint.startMs / 1000,
        });
        // Stores may call `update` while a look is still due. Clearing it first keeps a single
        // timer, however many updates come in between.
        clearTimeout(waiting);
        if (engine.isAwaitingVideo) waiting = setTimeout(update, LOOK_AGAIN_MS);
      };
      // The project store isn't followed directly: when its source changes, the lookup writes to
      // `sidecars`, and that calls `update`.
      const stops = [
        followAudioSidecars(stores, sidecars, notify),
        ...[timeline, ui, sidecars, gains.store].map((store) => store.subscribe(update)),
      ];
      // Subscriptions tell only of later changes, so the present state has to be applied once by
      // hand.
      update();
      // The order matters: an `update` after `dispose` would create players again, so the
      // subscriptions and the timer have to end before the engine is closed.
      return () => {
        for (const stop of stops) stop();
        clearTimeout(waiting);
        engine.dispose();
      };
    },
  };
  return audio;
}
