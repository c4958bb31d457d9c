/**
 * Browsers play a slow sound ahead of its picture. Measured in Chromium: 25 ms at 0.75×, 65 ms at 0.5×
 * and 170 ms at 0.25×.
 */
const LEAD_SECONDS = 0.055;
const leadOf = (rate: number) => Math.max(0, LEAD_SECONDS * (1 / rate - 1));

/** Slower ones are silent: they wait for the video. */
const SLOWEST_HEARD = 0.2;
/** Sounds that catch up change their rate by this much. */
const CATCHING_UP = 0.051;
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
    const longer = leadOf(playbackRate) - leadOf(this.rate);
    this.rate = playbackRate;
    if (longer === 0) return;
    const { gain } = this.gate;
    const now = this.context.currentTime;
    const changeAt = now + FADE_SECONDS;
    // What has just been heard would come again, so there is silence as long as the delay grows.
    const openAt = changeAt + Math.max(0, longer);
    gain.cancelScheduledValues(now);
    gain.setValueAtTime(gain.value, now);
    gain.linearRampToValueAtTime(0, changeAt);
    this.delay.delayTime.setValueAtTime(leadOf(playbackRate), changeAt);
    gain.setValueAtTime(0, openAt);
    gain.linearRampToValueAtTime(1, openAt + FADE_SECONDS);
  }
}
