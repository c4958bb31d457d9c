import { expect, test } from 'vitest';
import { createFakeShell, fullHdDisplay } from '../../shell/fake';
import { followRecordedScreen } from './followRecordedScreen';

const [first, second] = [fullHdDisplay, { ...fullHdDisplay, id: 70 }];

test.each([
  ['the recorded screen', { id: 'screen:70:0', display_id: '70' }, 2],
  ['another screen', { id: 'screen:1:0', display_id: String(first.id) }, 0],
  ['the screen behind a recorded window', { id: 'window:5:0', display_id: '70' }, 0],
])('%s is unplugged twice', (_, source, expected) => {
  const shell = createFakeShell({ displays: [first, second] });
  let losses = 0;
  const selectedSource = { ...source, name: '' };
  const stop = followRecordedScreen(shell, { selectedSource }, () => {
    losses += 1;
  });
  for (const displays of [[first], [first], [first, second], [first]]) {
    shell.screens.change(displays);
  }
  stop();
  shell.screens.change([first, second]);
  shell.screens.change([first]);
  expect(losses).toBe(expected);
});
