import type {
  RecorderChunkEvent,
  RecorderPauseInterval,
} from '../../../../bridge/records/microphoneSidecar';

/** When a recorder's pieces came, so that a gap in its sound can be explained later. */
export interface ChunkTiming {
  readonly chunkEvents: RecorderChunkEvent[];
  readonly pauseIntervals: RecorderPauseInterval[];
  addChunk(size: number): void;
  pause(): void;
  /** Also to be called at the end. Outside of a pause this does nothing. */
  resume(): void;
}

/** `now` is a clock that can't be set to another time. */
export function createChunkTiming(now = () => performance.now()): ChunkTiming {
  const startedAt = now();
  const chunkEvents: RecorderChunkEvent[] = [];
  const pauseIntervals: RecorderPauseInterval[] = [];
  let pausedMs = 0;
  let pausedAt: number | null = null;
  const elapsedMs = (at: number) => Math.round(at - startedAt);

  return {
    chunkEvents,
    pauseIntervals,
    addChunk(size) {
      const at = now();
      const runningPauseMs = pausedAt === null ? 0 : at - pausedAt;
      const event = {
        elapsedMs: elapsedMs(at),
        recordedElapsedMs: Math.max(0, elapsedMs(at - pausedMs - runningPauseMs)),
      };
      const last = chunkEvents.at(-1);
      const since = (time: 'elapsedMs' | 'recordedElapsedMs') =>
        last ? Math.max(0, event[time] - (last[time] ?? 0)) : null;
      chunkEvents.push({
        index: chunkEvents.length,
        size,
        ...event,
        deltaMs: since('elapsedMs'),
        recordedDeltaMs: since('recordedElapsedMs'),
      });
    },
    pause() {
      if (pausedAt !== null) return;
      pausedAt = now();
      pauseIntervals.push({ startElapsedMs: elapsedMs(pausedAt) });
    },
    resume() {
      const interval = pauseIntervals.at(-1);
      if (pausedAt === null || !interval) return;
      const at = now();
      const durationMs = Math.round(at - pausedAt);
      Object.assign(interval, { endElapsedMs: elapsedMs(at), durationMs });
      pausedMs += durationMs;
      pausedAt = null;
    },
  };
}
