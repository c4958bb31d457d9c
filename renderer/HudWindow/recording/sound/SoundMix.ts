import { Limiter } from '../../../scene/audio/Limiter';
import { createStereo, type Stereo } from '../../../scene/audio/stereo';
import { SoundLine, sampleRate } from './SoundLine';

/**
 * The browser's recorder dates a packet, which holds 60 ms, by the block that it ends with, and takes
 * the length of that block off. Two blocks a packet make this right; of 10 ms each, they would make
 * the sound 40 ms late.
 */
const blockMs = 30;
/** A device that is later than this is left out: the recorder holds its pictures back meanwhile. */
const patienceMs = 400;

/** The recorder keeps only whole packets, and the limiter looks one block ahead. */
const tailMs = 60 + blockMs;

interface MixedBlock {
  timeMs: number;
  sound: Stereo;
}

interface Pause {
  startMs: number;
  /** Infinite until it has ended. */
  lengthMs: number;
}

const samplesPerMs = sampleRate / 1000;

/** The sound of all devices as one, without a gap, from the take's first picture on. */
export class SoundMix {
  private readonly lines = new Map<SoundLine, number>();
  private readonly limiter = new Limiter();
  /** When the sound that is mixed next was heard. */
  private heardMs: number | null = null;
  /** Devices deliver late: the mix gets to a pause only after it began, or even after its end. */
  private readonly pauses: Pause[] = [];
  private block = createStereo(blockMs * samplesPerMs);
  private filled = 0;
  /** They wait while the recorder is paused and can't take them. */
  private readonly blocks: Stereo[] = [];
  /** The time of the next block for the recorder, which knows of each pause as soon as it ends. */
  private nextMs = 0;
  private finishMs = Number.POSITIVE_INFINITY;

  addLine(volume: number): SoundLine {
    const line = new SoundLine();
    this.lines.set(line, volume);
    return line;
  }

  removeLine(line: SoundLine): void {
    this.lines.delete(line);
  }

  start(timeMs: number): void {
    this.heardMs = timeMs;
    this.nextMs = timeMs;
  }

  pause(timeMs: number): void {
    this.pauses.push({ startMs: timeMs, lengthMs: Number.POSITIVE_INFINITY });
  }

  /** The recorder leaves the pause out, so what comes next has to follow without a gap. */
  resume(pausedMs: number): void {
    this.pauses.at(-1)!.lengthMs = pausedMs;
    this.nextMs += pausedMs;
  }

  /** Ends the sound at this time, or where it was paused. What was heard before can still be taken. */
  finish(timeMs: number): void {
    this.finishMs = this.isPaused ? this.pauses.pop()!.startMs : timeMs;
  }

  get isFinished(): boolean {
    return this.heardMs === null || this.heardMs >= this.finishMs + tailMs;
  }

  /** The next blocks, as far as the sound of all devices has arrived. */
  *take(nowMs: number): Generator<MixedBlock, void> {
    const latestMs = nowMs - patienceMs;
    const readyMs = Math.min(nowMs, ...[...this.lines.keys()].map(({ endMs }) => endMs));
    const heardMs = Math.max(latestMs, readyMs);
    this.mixUntil(heardMs < this.finishMs ? heardMs : this.finishMs + tailMs + blockMs);
    if (this.isPaused) return;
    for (const sound of this.blocks.splice(0)) {
      yield { timeMs: this.nextMs, sound };
      this.nextMs += blockMs;
    }
  }

  private get isPaused(): boolean {
    return this.pauses.at(-1)?.lengthMs === Number.POSITIVE_INFINITY;
  }

  private mixUntil(untilMs: number): void {
    while (this.heardMs !== null) {
      const [pause] = this.pauses;
      const missing = this.block[0].length - this.filled;
      const count = pause
        ? Math.min(missing, Math.floor((pause.startMs - this.heardMs) * samplesPerMs))
        : missing;
      const isAtPause = pause && count <= 0;
      const nextMs = this.heardMs + (isAtPause ? pause.lengthMs : count / samplesPerMs);
      if (nextMs > untilMs) return;
      if (isAtPause) this.pauses.shift();
      else this.mix(this.heardMs, count);
      this.heardMs = nextMs;
    }
  }

  private mix(timeMs: number, count: number): void {
    const end = this.filled + count;
    const [left, right] = this.block;
    const part: Stereo = [left.subarray(this.filled, end), right.subarray(this.filled, end)];
    for (const [line, volume] of this.lines) line.addTo(part, timeMs, volume);
    this.filled = end;
    if (end < left.length) return;
    // The limiter looks one block ahead.
    const sound = this.limiter.push(this.block);
    if (sound) this.blocks.push(sound);
    this.block = createStereo(left.length);
    this.filled = 0;
  }
}
