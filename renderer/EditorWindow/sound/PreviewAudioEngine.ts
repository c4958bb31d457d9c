import type { OutputMs } from '../../mediaTiming/clocks';
import { type Film, timelineSpanToOutput } from '../../mediaTiming/film';
import { getCompanionAudioStartDelaySeconds } from '../../mediaTiming/mediaTime';
import { SLOWEST_RATE } from '../../mediaTiming/playbackRate';
import type { AudioRegion } from '../../project/types';
import { audioVersionCacheKey, withAudioVersionParam } from '../../scene/audio/audioVersions';
import { SoundPlayer } from '../../scene/audio/SoundPlayer';
import { addressSoundCopy, extractLocalSourcePath } from '../../scene/media/mediaReferences';
import { type MediaElementSource, resolveMediaElementSource } from '../../scene/media/mediaUrls';

/** The edit at one moment. */
interface PreviewAudioMoment {
  isPlaying: boolean;
  /** Where the preview's video stands; null without one. */
  videoClock: number | null;
  /** Seconds of the recording, as `duration`. */
  currentTime: number;
  duration: number;
  film: Film;
  /** Milliseconds of the film. */
  outputMs: OutputMs;
  volume: number;
  audioRegions: readonly AudioRegion[];
  /** The recording's separate sound files. */
  sidecarPaths: readonly string[];
  startDelayMsByPath: Readonly<Record<string, number>>;
  /** Raised when those files may have been written anew. */
  resourceVersion: number;
  isCurrentClipMuted: boolean;
  getSourceTrackPreviewGain(path: string): number;
  getAddedSoundGain(region: AudioRegion): number;
  speed: number;
  /** Grows where the film jumps in the recording. */
  run: number;
  /** For how many seconds the film plays on before it jumps or ends. */
  restOfRun: number;
  /** Where it jumps to next, in seconds of the recording. */
  nextJoint: number | null;
}

const JUMP_SECONDS = 0.25;
const ADDED_DRIFT_SECONDS = 0.35;
const SIDECAR_DRIFT_SECONDS = 0.9;

/** In these formats browsers only guess where a moment lies, up to minutes beside it. */
const lacksIndex = (src: string) => /\.(mp3|aac)$/i.test(extractLocalSourcePath(src) ?? '');

const withIndex = (src: string) =>
  lacksIndex(src) ? (addressSoundCopy(src, 'indexed') ?? src) : src;

const addedSoundKey = ({ id, audioPath }: AudioRegion) => `${id}:${audioPath}`;

/**
 * Plays the recording's separate sound files in step with the recording, and the added sound in step
 * with the film. The recording's own track sounds from the preview's video.
 */
export class PreviewAudioEngine {
  private readonly added = new Map<string, SoundPlayer>();
  private readonly sidecars = new Map<string, SoundPlayer>();
  private isOn = false;
  /** Where the video stood when it was told to play; null once it has moved. */
  private standsAt: number | null = null;
  private moment: PreviewAudioMoment | null = null;
  /** The last moment that the separate sound files have followed. */
  private last: PreviewAudioMoment | null = null;

  constructor(
    private readonly options: {
      onError(path: string, error: unknown): void;
      createElement?(): HTMLAudioElement;
      resolveSource?(path: string): Promise<MediaElementSource>;
    },
  ) {}

  /** To be called whenever anything of the moment has changed. */
  update(moment: PreviewAudioMoment): void {
    if (moment.isPlaying !== this.moment?.isPlaying) {
      this.isOn = moment.isPlaying;
      this.standsAt = moment.isPlaying ? moment.videoClock : null;
    } else if (moment.videoClock !== this.standsAt) {
      this.standsAt = null;
    }
    this.moment = moment;
    this.updateAdded(moment);
    this.updateSidecars(moment);
  }

  /**
   * A video that has rested needs up to half a second to start, and a sound some time, too. Until the
   * video moves, the sounds run so slowly that they are there at once then, and can't be heard.
   */
  get isAwaitingVideo(): boolean {
    return this.isOn && this.standsAt !== null;
  }

  /** Silences everything at once, until the preview is played again. */
  silence(): void {
    this.isOn = false;
    if (this.moment) this.update(this.moment);
  }

  dispose(): void {
    this.moment = null;
    this.keepOnly(this.added, new Set());
    this.keepOnly(this.sidecars, new Set());
  }

  /** Seconds of the file that an added sound plays; not a finite number until it is known. */
  getAddedDuration(region: AudioRegion): number {
    return this.added.get(addedSoundKey(region))?.duration ?? Number.NaN;
  }

  private keepOnly(players: Map<string, SoundPlayer>, keys: ReadonlySet<string>): void {
    for (const [key, player] of players) {
      if (keys.has(key)) continue;
      player.close();
      players.delete(key);
    }
  }

  private take(players: Map<string, SoundPlayer>, key: string, path: string): SoundPlayer {
    const existing = players.get(key);
    if (existing) return existing;
    const { createElement = () => document.createElement('audio'), onError } = this.options;
    const player = new SoundPlayer(createElement, (error) => onError(path, error));
    players.set(key, player);
    return player;
  }

  private updateAdded(moment: PreviewAudioMoment): void {
    const { audioRegions, film, outputMs } = moment;
    const volume = this.isAwaitingVideo ? 0 : moment.volume;
    const { resolveSource = resolveMediaElementSource } = this.options;
    this.keepOnly(this.added, new Set(audioRegions.map(addedSoundKey)));
    for (const region of audioRegions) {
      const player = this.take(this.added, addedSoundKey(region), region.audioPath);
      void player.load(region.audioPath, async () => {
        const { src, revoke } = await resolveSource(region.audioPath);
        return { src: withIndex(src), revoke };
      });
      player.setVolume(moment.getAddedSoundGain(region) * volume);
      const { startMs, endMs } = timelineSpanToOutput(film, region);
      if (!this.isOn || outputMs < startMs || outputMs >= endMs) {
        player.pause();
        continue;
      }
      player.follow({
        target: (outputMs - startMs) / 1000,
        // Speed changes are for the recording; music keeps its tempo, in the export too.
        rate: this.isAwaitingVideo ? SLOWEST_RATE : 1,
        isPlaying: true,
        hasJumped: false,
        rest: (endMs - outputMs) / 1000,
        allowedDrift: ADDED_DRIFT_SECONDS,
      });
    }
  }

  private updateSidecars(moment: PreviewAudioMoment): void {
    const { sidecarPaths, resourceVersion, currentTime, duration, nextJoint } = moment;
    const { resolveSource = resolveMediaElementSource } = this.options;
    this.keepOnly(this.sidecars, new Set(sidecarPaths));
    const hasJumped = this.hasJumped(moment);
    for (const path of sidecarPaths) {
      const player = this.take(this.sidecars, path, path);
      void player.load(audioVersionCacheKey(path, resourceVersion), async () => {
        const { src, revoke } = await resolveSource(path);
        return { src: withAudioVersionParam(src, resourceVersion), revoke };
      });
      const volume = moment.isCurrentClipMuted || this.isAwaitingVideo ? 0 : moment.volume;
      player.setVolume(moment.getSourceTrackPreviewGain(path) * volume);
      const delay = getCompanionAudioStartDelaySeconds(
        duration,
        player.duration,
        moment.startDelayMsByPath[path],
      );
      player.follow({
        target: currentTime - delay,
        rate: this.isAwaitingVideo ? SLOWEST_RATE : moment.speed,
        isPlaying: this.isOn,
        hasJumped,
        rest: moment.restOfRun,
        nextTarget: nextJoint === null ? undefined : nextJoint - delay,
        allowedDrift: SIDECAR_DRIFT_SECONDS,
      });
    }
    this.last = sidecarPaths.length > 0 ? moment : null;
  }

  /** Each cut counts as a jump, however short: several short ones would add up to an echo. */
  private hasJumped({ currentTime, run }: PreviewAudioMoment): boolean {
    const { last } = this;
    return !last || last.run !== run || Math.abs(currentTime - last.currentTime) > JUMP_SECONDS;
  }
}
