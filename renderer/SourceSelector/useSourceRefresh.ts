import { useCallback, useEffect, useRef } from 'react';

const sourceRefreshThrottleMs = 750;

/**
 * When the list is fetched: each time it opens, unless it was fetched a moment ago, and once as soon
 * as the pointer or the focus reaches the trigger, so that it opens filled.
 */
export function useSourceRefresh(open: boolean, fetch: () => void | Promise<void>) {
  const latestFetch = useRef(fetch);
  latestFetch.current = fetch;
  const isRunning = useRef(false);
  const lastEndedAt = useRef(Number.NEGATIVE_INFINITY);
  const isWarm = useRef(false);

  const refresh = useCallback(async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    try {
      await latestFetch.current();
    } finally {
      isRunning.current = false;
      lastEndedAt.current = performance.now();
    }
  }, []);

  useEffect(() => {
    if (open && performance.now() - lastEndedAt.current >= sourceRefreshThrottleMs) void refresh();
  }, [open, refresh]);

  /** To be called when the pointer enters the trigger, and when it gets the focus. */
  return useCallback(() => {
    if (isWarm.current) return;
    isWarm.current = true;
    void refresh();
  }, [refresh]);
}
