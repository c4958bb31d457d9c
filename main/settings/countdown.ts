import type { CountdownResult } from '../../bridge/records/settings';
import type { Rect, ShellWindow } from '../../shell';
import type { Ipc } from '../ground/ipc';

export interface Countdown {
  /** Settles when it has ended; never rejects. */
  start(seconds: number): Promise<CountdownResult>;
  cancel(): void;
  /**
   * `null` when none runs. When its own page asks for the first time, nobody has seen a number yet,
   * and the count starts over: a busy machine would swallow its first seconds.
   */
  secondsLeft(asker: ShellWindow): number | null;
}

/** Also settles when the page will never load: the count must go on, and end, without it. */
function whenLoaded(window: ShellWindow): Promise<void> {
  const { page } = window;
  if (window.isDestroyed() || !page.isLoading()) return Promise.resolve();
  return new Promise((resolve) => {
    const subscriptions = [
      page.on('finished-load', end),
      page.on('failed-load', end),
      page.on('crashed', end),
      window.on('closed', end),
    ];
    function end() {
      for (const unsubscribe of subscriptions) unsubscribe();
      resolve();
    }
  });
}

/** The seconds before a recording, shown in a window of their own; one countdown at a time. */
export function createCountdown(
  ipc: Ipc,
  createCountdownWindow: () => ShellWindow,
  isInPicture: (place: Rect) => boolean,
): Countdown {
  let running: {
    secondsLeft: number;
    isShownBy(asker: ShellWindow): void;
    end(result: CountdownResult): void;
  } | null = null;

  function run(seconds: number, answer: (result: CountdownResult) => void) {
    let window: ShellWindow | undefined;
    let timer: NodeJS.Timeout | undefined;
    let isSeen = false;
    const countdown = {
      secondsLeft: seconds,
      isShownBy(asker: ShellWindow) {
        if (isSeen || asker.id !== window?.id) return;
        isSeen = true;
        countdown.secondsLeft = seconds;
        begin();
      },
      end(result: CountdownResult) {
        running = null;
        clearInterval(timer);
        if (!window || window.isDestroyed()) {
          answer(result);
          return;
        }
        const wasOutOfPicture = result.success && !isInPicture(window.getBounds());
        window.close();
        answer({ ...result, ...(wasOutOfPicture && { wasOutOfPicture }) });
      },
    };
    const show = () => {
      if (window && !window.isDestroyed()) {
        ipc.send(window, 'countdown-tick', countdown.secondsLeft);
      }
    };
    const count = () => {
      countdown.secondsLeft -= 1;
      if (countdown.secondsLeft <= 0) countdown.end({ success: true });
      else show();
    };
    function begin() {
      clearInterval(timer);
      timer = setInterval(count, 1000);
    }
    running = countdown;
    try {
      window = createCountdownWindow();
    } catch (error) {
      countdown.end({ success: false, error: String(error) });
      return;
    }
    whenLoaded(window).then(() => {
      if (running !== countdown) return;
      show();
      begin();
    });
  }

  return {
    async start(seconds) {
      if (running) return { success: false, error: 'Countdown already in progress' };
      if (!Number.isFinite(seconds)) return { success: false, error: 'Invalid countdown length' };
      if (seconds <= 0) return { success: true };
      return new Promise((resolve) => run(seconds, resolve));
    },
    cancel() {
      running?.end({ success: false, cancelled: true });
    },
    secondsLeft(asker) {
      running?.isShownBy(asker);
      return running?.secondsLeft ?? null;
    },
  };
}
