/*
 * Counts the seconds of a recording from a clock in a ref, which outlives the effect runs that
 * each pause and resume cause. While paused no timer runs, so the last value stays.
 */
import { useEffect, useRef, useState } from 'react';

interface Clock {
  startedAt: number;
  pausedMs: number;
  pausedAt: number | null;
}

/** Whole seconds of the running recording, pauses left out. */
export function useRecordingElapsed(recording: boolean, paused: boolean) {
  const [elapsed, setElapsed] = useState(0);
  const clockRef = useRef<Clock | null>(null);

  useEffect(() => {
    const now = performance.now();
    if (!recording) {
      clockRef.current = null;
      setElapsed(0);
      return;
    }
    clockRef.current ??= { startedAt: now, pausedMs: 0, pausedAt: null };
    const clock = clockRef.current;
    if (paused) {
      clock.pausedAt ??= now;
      return;
    }
    if (clock.pausedAt !== null) {
      clock.pausedMs += now - clock.pausedAt;
      clock.pausedAt = null;
    }
    const tick = setInterval(() => {
      // Started at 1000, paused from 4000 to 9000 and read at 12000, this gives 12000 - 1000 -
      // 5000 = 6000 ms, so 6.
      setElapsed(Math.floor((performance.now() - clock.startedAt - clock.pausedMs) / 1000));
    }, 1000);
    return () => clearInterval(tick);
  }, [recording, paused]);

  return elapsed;
}
