import { expect, onTestFinished, test } from 'vitest';
import { openPageModule } from '../tools/pageModule';

test('a screen on which nothing changes is recorded from the beginning, and goes on', async () => {
  const page = await openPageModule<typeof import('./stillScreen.page')>(
    'tests/pages/stillScreen.page.ts',
  );
  onTestFinished(page.close);
  const [first, second, third] = await page.call.recordStillScreen();
  expect(first).toBeGreaterThan(1400);
  expect(second! - first!).toBeGreaterThan(400);
  expect(third! - second!).toBeGreaterThan(400);
});
