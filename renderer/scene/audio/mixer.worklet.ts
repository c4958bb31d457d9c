/*
 * Runs two processors on the audio thread, both working on blocks of 128 samples. The first delays
 * one sound in a queue of blocks and passes it through a fader, steered by messages that give the
 * sound's end and lead. The second gathers three blocks, hands them to the limiter and plays the
 * result while the next three come in.
 */
import type { HeardSpan } from './HeardSound';
import { Limiter } from './Limiter';
import { SeamFader } from './SeamFader';
import { createStereo, type Stereo } from './stereo';

declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}
declare const currentTime: number;
declare const sampleRate: number;
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void;

type Channels = readonly Float32Array[];

/** How much sound a browser asks for at once. */
const BLOCK_SAMPLES = 128;
/** Sounds that catch up change their lead by less. */
const UNNOTICED_BLOCKS = 10;
/** The limiter works in whole milliseconds. */
const LIMITED_SAMPLES = 3 * BLOCK_SAMPLES;

/**
 * A mono sound goes to both sides as the same array; an input without channels, as when nothing is
 * connected, gives null.
 */
const toStereo = ([left, right = left]: Channels): Stereo | null =>
  left && right ? [left, right] : null;

class HeardSoundProcessor extends AudioWorkletProcessor {
  private readonly fader = new SeamFader(BLOCK_SAMPLES);
  private isNeeded = true;
  private end = Number.POSITIVE_INFINITY;
  /** What is held back. Null stands for silence. */
  private held: (Stereo | null)[] = [];

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<HeardSpan | null>) => {
      this.isNeeded = data !== null;
      if (data) this.follow(data);
    };
  }

  private follow({ end, lead }: HeardSpan): void {
    this.end = end;
    if (lead === undefined) {
      this.held.fill(null);
      return;
    }
    // The queue's length is the delay: at 48,000 samples a second, a lead of 0.2 seconds holds
    // back 75 blocks.
    const blocks = Math.round((lead * sampleRate) / BLOCK_SAMPLES);
    if (Math.abs(blocks - this.held.length) < UNNOTICED_BLOCKS) return;
    // Without silence between them, two sounds would click where they meet.
    this.held = Array(Math.max(1, blocks)).fill(null);
  }

  process([input]: Channels[], [output]: Channels[]): boolean {
    // Copied, because the browser may use the input's memory again for the next block. Pushing
    // before shifting keeps the queue's length, and an empty queue passes the block straight on.
    this.held.push(toStereo(input!.map((samples) => samples.slice())));
    const sound = this.held.shift()!;
    this.fader.process(currentTime < this.end ? sound : null, toStereo(output!)!);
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
    // When the limiter gives nothing back, silence is played; otherwise the three blocks just
    // heard would sound again.
    this.playing =
      this.limiter.push(coming) ?? (playing.map((samples) => samples.fill(0)) as Stereo);
    this.coming = createStereo(LIMITED_SAMPLES);
    this.position = 0;
    return true;
  }
}

registerProcessor('heard-sound', HeardSoundProcessor);
registerProcessor('limiter', LimiterProcessor);
