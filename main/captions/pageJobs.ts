import type { Shell, ShellWindow } from '../../shell';
import { onPageGone } from '../ground/pageBelongings';

/**
 * Runs long work for pages, one job at a time for each page. A job ends when its page closes or the
 * program quits.
 */
interface PageJobs {
  run<Result>(owner: ShellWindow, work: (signal: AbortSignal) => Promise<Result>): Promise<Result>;
  cancel(owner: ShellWindow): void;
}

export function createPageJobs({ app }: Pick<Shell, 'app'>): PageJobs {
  const running = new Map<ShellWindow, AbortController>();
  return {
    async run(owner, work) {
      running.get(owner)?.abort();
      const controller = new AbortController();
      running.set(owner, controller);
      const job = work(controller.signal);
      const stops = [
        onPageGone(owner, () => controller.abort()),
        app.onQuitCleanup(async () => {
          controller.abort();
          await job.catch(() => {});
        }),
      ];
      try {
        return await job;
      } finally {
        for (const stop of stops) stop();
        if (running.get(owner) === controller) running.delete(owner);
      }
    },
    cancel: (owner) => running.get(owner)?.abort(),
  };
}
