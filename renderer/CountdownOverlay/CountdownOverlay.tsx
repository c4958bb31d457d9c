/*
 * Draws the seconds of a countdown as one large button, and cancels on Escape or a click. The
 * number comes from a single read on mount and from the ticks, and nothing is drawn until one of
 * them has delivered. Cancelling only tells the bridge; the number stays as it is.
 */
import { useEffect, useState } from 'react';
import { findBridge } from '../../bridge/page';
import { say } from '../locales/say';

const cancel = () => void findBridge().cancelCountdown?.();

/** The seconds left, from the main process: a tick is always newer than the first read. */
function useSecondsLeft(): number | null {
  const [seconds, setSeconds] = useState<number | null>(null);
  useEffect(() => {
    const bridge = findBridge();
    // Without this read, a page that mounts between two ticks would stay empty until the next one.
    bridge.getActiveCountdown?.().then(
      (reply) => {
        if (reply.success && typeof reply.seconds === 'number') {
          // The updater sees the latest state: if a tick has stored 2, a reply of 3 is dropped.
          // With `||` a stored 0 would be overwritten.
          setSeconds((current) => current ?? reply.seconds);
        }
      },
      () => {},
    );
    // Returned as the effect's cleanup, so that the subscription ends with the component.
    return bridge.onCountdownTick?.(setSeconds);
  }, []);
  return seconds;
}

export default function CountdownOverlay() {
  const seconds = useSecondsLeft();

  useEffect(() => {
    const cancelOnEscape = (event: KeyboardEvent) => {
      if (event.key === 'Escape') cancel();
    };
    window.addEventListener('keydown', cancelOnEscape);
    return () => window.removeEventListener('keydown', cancelOnEscape);
  }, []);

  if (seconds === null) return null;
  return (
    <button
      type="button"
      onClick={cancel}
      aria-label={`${seconds} – ${say('launch.recording.cancelCountdown')}`}
      className="grid h-full w-full cursor-pointer place-items-center outline-none"
    >
      <span
        data-window-shape=""
        className="grid size-45 place-items-center rounded-[44px] bg-black/85 shadow-[inset_0_1px_0_oklch(1_0_0/0.12)] backdrop-blur-[20px]"
      >
        <span
          key={seconds}
          className="animate-countdown text-[100px] leading-none font-bold text-white tabular-nums [text-shadow:0_0_32px_oklch(1_0_0/0.35)]"
        >
          {seconds}
        </span>
      </span>
    </button>
  );
}
