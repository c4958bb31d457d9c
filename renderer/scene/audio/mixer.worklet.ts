import { Limiter } from './Limiter';
import { SeamFader } from './SeamFader';
import { createStereo, type Stereo } from './stereo';

declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

type Channels = readonly Float32Array[];

/** How much sound a browser asks for at once. */
const BLOCK_SAMPLES = 128;
/** The limiter works in whole milliseconds. */
const LIMITED_SAMPLES = 3 * BLOCK_SAMPLES;

const toStereo = ([left, right = left]: Channels): Stereo | null =>
  left && right ? [left, right] : null;

class SeamFaderProcessor extends AudioWorkletProcessor {
  private readonly fader = new SeamFader(BLOCK_SAMPLES);
  private isNeeded = true;

  constructor() {
    super();
    this.port.onmessage = () => {
      this.isNeeded = false;
    };
  }

  process([input]: Channels[], [output]: Channels[]): boolean {
    this.fader.process(toStereo(input!), toStereo(output!)!);
    return this.isNeeded;
  }
}

class LimiterProcessor extends AudioWorkletProcessor {
  private readonly limiter = new Limiter();
  private coming = createStereo(LIMITED_SAMPLES);
  private playing = createStereo(LIMITED_SAMPLES);
  private position = 0;

  process([input]: Channels[], [output]: Channels[]): boolean {
    const { coming, playing, position } = this;
    const sound = toStereo(input!);
    for (const [channel, samples] of output!.entries()) {
      samples.set(playing[channel]!.subarray(position, position + BLOCK_SAMPLES));
      if (sound) coming[channel]!.set(sound[channel]!, position);
    }
    this.position += BLOCK_SAMPLES;
    if (this.position < LIMITED_SAMPLES) return true;
    this.playing =
      this.limiter.push(coming) ?? (playing.map((samples) => samples.fill(0)) as Stereo);
    this.coming = createStereo(LIMITED_SAMPLES);
    this.position = 0;
    return true;
  }
}

registerProcessor('seam-fader', SeamFaderProcessor);
registerProcessor('limiter', LimiterProcessor);
