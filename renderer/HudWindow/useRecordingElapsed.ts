import { useEffect, useRef, useState } from 'react';

/** Minutes and seconds; an hour and more stays in minutes. */
export function formatTime(seconds: number): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
}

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
    const now = Date.now();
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
      setElapsed(Math.floor((Date.now() - clock.startedAt - clock.pausedMs) / 1000));
    }, 1000);
    return () => clearInterval(tick);
  }, [recording, paused]);

  return { elapsed, formatTime };
}
