import { expect, onTestFinished, test } from 'vitest';
import { openPageModule } from '../tools/pageModule';

const openPage = async () => {
  const page = await openPageModule<typeof import('./frameHolder.page')>(
    'tests/pages/frameHolder.page.ts',
  );
  onTestFinished(page.close);
  return page;
};

test('a screen on which nothing changes is recorded from the beginning, and goes on', async () => {
  const page = await openPage();
  const [first, second, third] = await page.call.recordStillScreen();
  expect(first).toBeGreaterThan(1400);
  expect(second! - first!).toBeGreaterThan(400);
  expect(third! - second!).toBeGreaterThan(400);
});

test('a recording goes on with a new capture when the old one has stalled, and ends with it', async () => {
  const page = await openPage();
  expect(await page.call.recordTwoCaptures()).toEqual([1000, 2000]);
});
