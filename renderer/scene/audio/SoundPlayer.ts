import { getDriftCorrectedPlaybackRate } from '../../mediaTiming/mediaTime';
import { setPlaybackRate } from '../../mediaTiming/playbackRate';
import { MediaRelay } from '../media/MediaRelay';
import { addressSoundCopy } from '../media/mediaReferences';
import type { MediaElementSource } from '../media/mediaUrls';
import { SoundChannel } from './SoundChannel';

/** Where a sound should stand. Seconds. */
interface SoundMoment {
  /** In the file; below 0 before it starts. */
  target: number;
  rate: number;
  isPlaying: boolean;
  hasJumped: boolean;
  /** How long it plays on before it jumps or ends. */
  rest: number;
  /** The position in the file to which it jumps then, if it does. */
  nextTarget?: number;
  /** How far the sound may drift before it is moved, which is audible. */
  allowedDrift: number;
}

const PAUSED_DRIFT_SECONDS = 0.01;
const DRAGGING_MS = 200;
/** Nobody hears a sound that is this much too early or late. */
const UNHEARD_SECONDS = 0.03;

/**
 * A picture may be this much ahead of its sound before anybody notices. To correct less than that
 * would do harm, since browsers click where a change of tempo begins and ends.
 */
const UNNOTICED_SECONDS = 0.06;

/** A sound that starts too late catches up by a change of tempo that is too small to be heard. */
function catchUp({ currentTime }: HTMLMediaElement, targetTime: number, rate: number): number {
  return getDriftCorrectedPlaybackRate({
    ...{ basePlaybackRate: rate, currentTime, targetTime },
    toleranceSeconds: UNNOTICED_SECONDS * rate,
    correctionWindowSeconds: 1,
    maxAdjustment: 0.05 * rate,
  });
}

interface Source {
  identity: string;
  revoke?(): void;
  isDecodableCopy?: true;
}

/** One sound file that plays beside the recording. */
export class SoundPlayer {
  private waiting: ReturnType<typeof setTimeout> | undefined;
  private source: Source | null = null;
  private readonly relay: MediaRelay<HTMLAudioElement>;
  private readonly channel = new SoundChannel();

  constructor(
    createElement: () => HTMLAudioElement,
    private readonly onError: (error: unknown) => void,
  ) {
    const create = () => {
      const element = createElement();
      element.preload = 'auto';
      element.crossOrigin = 'anonymous';
      element.onerror = () => {
        if (this.playDecodableCopy()) return;
        // The browser's own error text names codes and URLs, which don't tell a user that the file
        // is missing.
        if (this.source) this.onError('the file is missing or can’t be played');
      };
      this.channel.add(element);
      return element;
    };
    this.relay = new MediaRelay(create(), {
      createOther: () => Object.assign(create(), { src: this.element.src }),
    });
  }

  private get element(): HTMLAudioElement {
    return this.relay.current;
  }

  /** Seconds; not a finite number until it is known. */
  get duration(): number {
    return this.element.duration;
  }

  /** Exports get sound that the browser can't decode from such a copy, too. */
  private playDecodableCopy(): boolean {
    const { source } = this;
    const copy = source && addressSoundCopy(this.element.src, 'decodable');
    if (!copy || source.isDecodableCopy) return false;
    source.isDecodableCopy = true;
    this.relay.reset();
    this.element.src = copy;
    return true;
  }

  /** Does nothing when the file of this identity is already there. */
  async load(identity: string, resolveSource: () => Promise<MediaElementSource>): Promise<void> {
    if (this.source?.identity === identity) return;
    this.unload();
    const source: Source = { identity };
    this.source = source;
    try {
      const { src, revoke } = await resolveSource();
      if (this.source !== source) {
        revoke();
        return;
      }
      source.revoke = revoke;
      this.element.src = src;
    } catch (error) {
      if (this.source !== source) return;
      this.unload();
      this.onError(error);
    }
  }

  /** 1 is as loud as the file. */
  setVolume(volume: number): void {
    this.channel.setVolume(volume);
  }

  follow(moment: SoundMoment): void {
    const { target, rate, isPlaying, hasJumped, rest, nextTarget, allowedDrift } = moment;
    if (hasJumped) this.relay.jumpTo(target, UNHEARD_SECONDS);
    const { element } = this;
    const hasEnded = element.duration <= target;
    const position = Math.max(0, hasEnded ? element.duration : target);
    const drift = Math.abs(element.currentTime - position);
    const isStarting = isPlaying && element.paused;
    const allowed = isPlaying ? allowedDrift : PAUSED_DRIFT_SECONDS;
    clearTimeout(this.waiting);
    if (drift > (isStarting || hasJumped ? UNHEARD_SECONDS : allowed)) {
      const move = () => {
        element.currentTime = position;
      };
      // While the playhead is dragged, pictures need the time that it takes to find a place.
      if (isPlaying) move();
      else this.waiting = setTimeout(move, DRAGGING_MS);
    }
    setPlaybackRate(element, isPlaying ? catchUp(element, position, rate) : rate);
    this.channel.hear(element, rest + (target - element.currentTime) / rate);
    // Playing an ended file would start it from its beginning.
    if (!isPlaying || hasEnded || target < -0.001) this.pause();
    // Refused while another seek or pause is under way; the next step tries again.
    else if (element.src && element.paused) element.play().catch(() => {});
    if (isPlaying && element.src && nextTarget !== undefined) {
      this.relay.await(Math.max(0, nextTarget));
    }
  }

  pause(): void {
    if (!this.element.paused) this.element.pause();
  }

  close(): void {
    this.unload();
    this.channel.close();
  }

  unload(): void {
    clearTimeout(this.waiting);
    this.relay.reset();
    this.pause();
    this.source?.revoke?.();
    this.source = null;
    if (!this.element.src) return;
    this.element.removeAttribute('src');
    this.element.load();
  }
}
