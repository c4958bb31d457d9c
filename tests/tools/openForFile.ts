import { afterAll, beforeAll, beforeEach, TestRunner } from 'vitest';

interface SharedOptions {
  /** Each test goes on where the one before has ended. */
  isStory?: boolean;
}

/**
 * Opens what all tests of a file share. A second try of a test gets it anew, because the first try may
 * have left it broken; in a story, the tests before run once more.
 */
export function openForFile(
  open: () => Promise<void>,
  close: () => Promise<void>,
  { isStory = false }: SharedOptions = {},
): void {
  beforeAll(open);
  afterAll(close);
  beforeEach(async ({ task }) => {
    if (!task.result?.retryCount) return;
    await close();
    await open();
    for (const earlier of isStory ? task.file.tasks : []) {
      if (earlier === task) return;
      if (earlier.type === 'test') await TestRunner.getTestFn(earlier)();
    }
  });
}
