import { afterAll, beforeAll, beforeEach } from 'vitest';

/**
 * Opens what all tests of a file share. A second try of a test gets it anew, because the first try may
 * have left it broken.
 */
export function openForFile(open: () => Promise<void>, close: () => Promise<void>): void {
  beforeAll(open);
  afterAll(close);
  beforeEach(async ({ task }) => {
    if (!task.result?.retryCount) return;
    await close();
    await open();
  });
}
