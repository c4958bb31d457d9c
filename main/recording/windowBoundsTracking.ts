import type { CaptureSource } from '../../bridge/records/recording';
import type { Platform, Rect } from '../../shell';

/**
 * Within this time a window that is dragged moves on under the pointer, which then seems to move in the
 * take. Elsewhere than on Linux, each answer takes a new process.
 */
const refreshMs: Record<Platform, number> = { linux: 16, darwin: 250, win32: 250 };
/** A window that isn't found is looked for by its name, which takes new processes everywhere. */
const retryMs = 250;

/** Where the recorded window is, while it moves: the pointer is measured against it. */
export interface WindowBoundsTracking {
  /** Nothing is tracked when the source isn't a window. */
  startWindowBoundsTracking(source: CaptureSource | null): void;
  stopWindowBoundsTracking(): void;
  /** Null when it can't be found, and missing as long as nobody knows. */
  trackedWindowBounds(): Rect | null | undefined;
}

export function createWindowBoundsTracking(
  platform: Platform,
  readBounds: (source: CaptureSource) => Promise<Rect | null>,
): WindowBoundsTracking {
  let bounds: Rect | null | undefined;
  let run: AbortController | null = null;

  /** An answer can take long, so the next question waits for it. */
  async function follow(source: CaptureSource, { signal }: AbortController) {
    while (!signal.aborted) {
      const answer = await readBounds(source).catch(() => null);
      if (signal.aborted) return;
      // A question that fails says nothing about the window, so its last place is kept.
      bounds = answer ?? bounds ?? null;
      const waitMs = answer ? refreshMs[platform] : retryMs;
      await new Promise((resolve) => setTimeout(resolve, waitMs));
    }
  }

  function stopWindowBoundsTracking() {
    run?.abort();
    run = null;
    bounds = undefined;
  }

  return {
    stopWindowBoundsTracking,
    startWindowBoundsTracking(source) {
      stopWindowBoundsTracking();
      if (!source?.id.startsWith('window:')) return;
      run = new AbortController();
      void follow(source, run);
    },
    trackedWindowBounds: () => bounds,
  };
}
