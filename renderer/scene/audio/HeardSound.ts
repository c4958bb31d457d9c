/**
 * Browsers play a slow sound ahead of its picture. Measured in Chromium: 30 ms at 0.75×, 65 ms at 0.5× and
 * 165 ms at 0.25×.
 */
const leadOf = (rate: number) => (rate < 1 ? 0.05 / rate - 0.035 : 0);

/** What the audio thread is told of a sound. Seconds. */
export interface HeardSpan {
  /** On the clock of the audio context. */
  end: number;
  /** What is held back is dropped when this is left out. */
  lead?: number;
}

/**
 * Lets be heard of a media element's sound what belongs to the film: slow sound is held back until its
 * picture is there, and a sound ends in time also while the page is busy.
 */
export class HeardSound {
  readonly output: AudioWorkletNode;

  constructor(
    private readonly source: MediaElementAudioSourceNode,
    options: AudioWorkletNodeOptions,
    signal: AbortSignal,
  ) {
    this.output = new AudioWorkletNode(source.context, 'heard-sound', options);
    source.connect(this.output);
    // What is held back then comes after the picture that was shown last, and may have been cut away.
    for (const type of ['pause', 'seeking']) {
      const drop = () => this.tell({ end: Number.POSITIVE_INFINITY });
      source.mediaElement.addEventListener(type, drop, { signal });
    }
    signal.addEventListener('abort', () => {
      source.disconnect();
      this.output.disconnect();
      this.tell(null);
    });
  }

  /** To be called now and then while the element plays, with the seconds that are left to be heard. */
  hear(seconds: number): void {
    const { context, mediaElement } = this.source;
    this.tell({ end: context.currentTime + seconds, lead: leadOf(mediaElement.playbackRate) });
  }

  /** The worklet runs until it is told to end, by `null`. */
  private tell(span: HeardSpan | null): void {
    this.output.port.postMessage(span);
  }
}
