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

  /** Each answer takes a program, and a busy machine its time: they aren't asked for all at once. */
  async function follow({ signal }: AbortController) {
    while (!signal.aborted) {
      const source = getSelectedSource();
      if (!source?.id.startsWith('window:')) return;
      const answer = await readBounds(source).catch(() => null);
      if (signal.aborted) return;
      // One that can't be asked for the moment hasn't moved away.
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
