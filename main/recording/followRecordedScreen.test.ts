/*
 * Checks when `followRecordedScreen` reports the recorded screen as lost or back, by changing the
 * fake shell's displays.
 */
import { expect, test } from 'vitest';
import { createFakeShell, fullHdDisplay } from '../../shell/fake';
import { followRecordedScreen } from './followRecordedScreen';

const [first, second] = [fullHdDisplay, { ...fullHdDisplay, id: 70 }];

test.each([
  ['the recorded screen', { id: 'screen:70:0', display_id: '70' }, [true, false, true, false]],
  ['another screen', { id: 'screen:1:0', display_id: String(first.id) }, []],
  ['the screen behind a recorded window', { id: 'window:5:0', display_id: '70' }, []],
])('%s is unplugged twice', (_, source, expected) => {
  const shell = createFakeShell({ displays: [first, second] });
  const told: boolean[] = [];
  const selectedSource = { ...source, name: '' };
  const stop = followRecordedScreen(shell, { selectedSource }, (isLost) => void told.push(isLost));
  // For screen 70 this means gone, still gone (not told again), back, gone.
  for (const displays of [[first], [first], [first, second], [first]]) {
    shell.screens.change(displays);
  }
  // Stopping while the screen is gone tells the last `false`; the changes after it must tell
  // nothing.
  stop();
  shell.screens.change([first, second]);
  shell.screens.change([first]);
  expect(told).toEqual(expected);
});
