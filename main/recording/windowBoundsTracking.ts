import type { CaptureSource } from '../../bridge/records/recording';
import type { Rect } from '../../shell';

const refreshMs = 250;

/** Where the recorded window is, while it moves: the pointer is measured against it. */
export interface WindowBoundsTracking {
  startWindowBoundsTracking(): void;
  stopWindowBoundsTracking(): void;
  /** Null when it can't be found, and missing as long as nobody knows. */
  trackedWindowBounds(): Rect | null | undefined;
}

export function createWindowBoundsTracking(
  getSelectedSource: () => CaptureSource | null,
  readBounds: (source: CaptureSource) => Promise<Rect | null>,
): WindowBoundsTracking {
  let bounds: Rect | null | undefined;
  let run: AbortController | null = null;

  /** Each answer takes a new process, so the next question waits for the last answer. */
  async function follow({ signal }: AbortController) {
    while (!signal.aborted) {
      const source = getSelectedSource();
      if (!source?.id.startsWith('window:')) return;
      const answer = await readBounds(source).catch(() => null);
      if (signal.aborted) return;
      // A question that fails says nothing about the window, so its last place is kept.
      bounds = answer ?? bounds ?? null;
      await new Promise((resolve) => setTimeout(resolve, refreshMs));
    }
  }

  function stopWindowBoundsTracking() {
    run?.abort();
    run = null;
    bounds = undefined;
  }

  return {
    stopWindowBoundsTracking,
    startWindowBoundsTracking() {
      stopWindowBoundsTracking();
      run = new AbortController();
      void follow(run);
    },
    trackedWindowBounds: () => bounds,
  };
}
