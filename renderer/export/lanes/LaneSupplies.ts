import { SceneLayers } from '../picture/SceneLayers';
import type { SurroundingsLook } from '../types';
import { LaneWorker } from './LaneWorker';

/** Prepares what lanes need before the recording is known. */
export class LaneSupplies {
  private constructor(
    readonly layers: SceneLayers,
    readonly workers: readonly LaneWorker[],
  ) {}

  static async open(look: SurroundingsLook, laneCount: number): Promise<LaneSupplies> {
    // The workers load their code while the rest is prepared.
    const workers = Array.from({ length: laneCount }, () => new LaneWorker());
    return new LaneSupplies(await SceneLayers.open(look), workers);
  }

  close(): void {
    this.layers.close();
    for (const worker of this.workers) worker.close();
  }
}
