import { expect, test } from 'vitest';
import { type Channel, channels } from '../../bridge/channels';
import { createTestContext } from '../testContext';
import { registerIpcHandlers } from './registerIpcHandlers';

test('every question a page can ask is answered, but for two that nobody asks', () => {
  const context = createTestContext();
  registerIpcHandlers(context, () => undefined);
  const answered = new Set(context.shell.channels.registered());
  const questions = (Object.keys(channels) as Channel[]).filter((channel) =>
    ['request', 'sync'].includes(channels[channel].kind),
  );
  expect(questions.filter((channel) => !answered.has(channel)).sort()).toEqual([
    'get-linux-window-system',
    'set-cursor-scale',
  ]);
});
