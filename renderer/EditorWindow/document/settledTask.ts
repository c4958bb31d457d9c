interface SettledTask {
  /** Runs the task once everything that happens in this step is done. */
  schedule(): void;
  /** Runs the task now if it is waiting. */
  flush(): void;
  cancel(): void;
}

/** Several changes made in one step count as one: the task sees only their result. */
export function createSettledTask(run: () => void): SettledTask {
  let isWaiting = false;
  const flush = () => {
    if (!isWaiting) return;
    isWaiting = false;
    run();
  };
  return {
    schedule() {
      if (isWaiting) return;
      isWaiting = true;
      queueMicrotask(flush);
    },
    flush,
    cancel() {
      isWaiting = false;
    },
  };
}
