/**
 * Browsers play a slow sound ahead of its picture. Measured in Chromium: 25 ms at 0.75×, 65 ms at 0.5×
 * and 170 ms at 0.25×.
 */
const LEAD_SECONDS = 0.055;
const leadOf = (rate: number) => Math.max(0, LEAD_SECONDS * (1 / rate - 1));

/** Slower ones are silent: they wait for the video. */
const SLOWEST_HEARD = 0.2;
/** Sounds that catch up are faster or slower by up to half of this. */
const CATCHING_UP = 0.101;
const FADE_SECONDS = 0.005;

/** Holds the sound of a slow media element back until its picture is there. */
export class SlowSoundDelay {
  private readonly delay: DelayNode;
  private readonly gate: GainNode;
  private rate = 1;

  constructor(
    private readonly context: AudioContext,
    private readonly element: HTMLMediaElement,
    signal: AbortSignal,
  ) {
    this.delay = new DelayNode(context, { maxDelayTime: leadOf(SLOWEST_HEARD) });
    this.gate = new GainNode(context);
    this.delay.connect(this.gate);
    element.addEventListener('ratechange', () => this.follow(), { signal });
    // What is held back then comes after the picture that was shown last, and may have been cut away.
    for (const type of ['pause', 'seeking']) {
      element.addEventListener(type, () => this.beginAnew(this.rate), { signal });
    }
    this.follow();
  }

  get input(): AudioNode {
    return this.delay;
  }

  get output(): AudioNode {
    return this.gate;
  }

  private follow(): void {
    const { playbackRate } = this.element;
    if (playbackRate < SLOWEST_HEARD || Math.abs(playbackRate - this.rate) < CATCHING_UP) return;
    this.beginAnew(playbackRate);
  }

  /** Lets only be heard what comes from now on. */
  private beginAnew(rate: number): void {
    const [before, lead] = [leadOf(this.rate), leadOf(rate)];
    this.rate = rate;
    if (before === 0 && lead === 0) return;
    const { gain } = this.gate;
    const now = this.context.currentTime;
    const changeAt = now + FADE_SECONDS;
    const openAt = changeAt + lead;
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(gain.value, now);
    gain.linearRampToValueAtTime(0, changeAt);
    this.delay.delayTime.setValueAtTime(lead, changeAt);
    gain.setValueAtTime(0, openAt);
    gain.linearRampToValueAtTime(1, openAt + FADE_SECONDS);
  }
}
