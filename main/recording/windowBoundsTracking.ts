import type { CaptureSource } from '../../bridge/records/recording';
import type { Rect } from '../../shell';

const refreshMs = 250;

/** Where the recorded window is, while it moves: the pointer is measured against it. */
export interface WindowBoundsTracking {
  startWindowBoundsTracking(): void;
  stopWindowBoundsTracking(): void;
  trackedWindowBounds(): Rect | null;
}

export function createWindowBoundsTracking(
  getSelectedSource: () => CaptureSource | null,
  readBounds: (source: CaptureSource) => Promise<Rect | null>,
): WindowBoundsTracking {
  let bounds: Rect | null = null;
  let timer: NodeJS.Timeout | undefined;
  /** Answers of an earlier run, or older than the latest one, are dropped. */
  let lastAsked = 0;
  let lastAnswered = 0;

  const selectedWindow = () => {
    const source = getSelectedSource();
    return source?.id.startsWith('window:') ? source : null;
  };

  async function refresh() {
    lastAsked += 1;
    const number = lastAsked;
    const source = selectedWindow();
    const answer = source ? await readBounds(source).catch(() => null) : null;
    if (number < lastAnswered || timer === undefined) return;
    lastAnswered = number;
    bounds = answer;
  }

  function stopWindowBoundsTracking() {
    clearInterval(timer);
    timer = undefined;
    bounds = null;
    lastAnswered = lastAsked + 1;
  }

  return {
    stopWindowBoundsTracking,
    startWindowBoundsTracking() {
      stopWindowBoundsTracking();
      if (!selectedWindow()) return;
      timer = setInterval(() => void refresh(), refreshMs);
      void refresh();
    },
    trackedWindowBounds: () => bounds,
  };
}
