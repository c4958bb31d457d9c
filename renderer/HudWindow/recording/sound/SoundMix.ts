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

/** The sound of all devices as one, without a gap, from the film's first picture on. */
export class SoundMix {
  private readonly lines = new Map<SoundLine, number>();
  private readonly limiter = new Limiter();
  private nextMs: number | null = null;
  private finishMs = Number.POSITIVE_INFINITY;
  private isPaused = false;

  addLine(volume: number): SoundLine {
    const line = new SoundLine();
    this.lines.set(line, volume);
    return line;
  }

  removeLine(line: SoundLine): void {
    this.lines.delete(line);
  }

  start(timeMs: number): void {
    this.nextMs = timeMs;
  }

  pause(): void {
    this.isPaused = true;
  }

  /** The recorder leaves the pause out, so what comes next has to follow without a gap. */
  resume(pausedMs: number): void {
    if (this.nextMs !== null) this.nextMs += pausedMs;
    this.isPaused = false;
  }

  /** Ends the sound at this time. What was heard before can still be taken. */
  finish(timeMs: number): void {
    this.finishMs = timeMs;
  }

  get isFinished(): boolean {
    return this.nextMs === null || this.nextMs >= this.finishMs + tailMs;
  }

  /** The next blocks, as far as the sound of all devices has arrived. */
  *take(nowMs: number): Generator<MixedBlock, void> {
    if (this.nextMs === null || this.isPaused) return;
    const latestMs = nowMs - patienceMs;
    const readyMs = Math.min(nowMs, ...[...this.lines.keys()].map(({ endMs }) => endMs));
    const heardMs = Math.max(latestMs, readyMs);
    const untilMs = heardMs < this.finishMs ? heardMs : this.finishMs + tailMs + blockMs;
    while (this.nextMs + blockMs <= untilMs) {
      const block = createStereo((blockMs * sampleRate) / 1000);
      for (const [line, volume] of this.lines) line.addTo(block, this.nextMs, volume);
      const sound = this.limiter.push(block);
      // The limiter looks one block ahead.
      if (sound) yield { timeMs: this.nextMs - blockMs, sound };
      this.nextMs += blockMs;
    }
  }
}
