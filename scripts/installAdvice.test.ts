import { expect, test } from 'vitest';
// @ts-expect-error It runs before anything is installed, so it is plain JavaScript.
import { adviseInstall } from './installAdvice.mjs';

test.each([
  [
    'ID=debian',
    true,
    'sudo apt-get install --no-install-recommends chromium chromium-sandbox x11-utils',
  ],
  [
    'NAME="Ubuntu"\nID=ubuntu\nID_LIKE=debian',
    true,
    'sudo apt-get install --no-install-recommends chromium-browser x11-utils',
  ],
  ['ID=fedora\nID_LIKE="a b"', true, 'sudo dnf install chromium xwininfo'],
  ['ID="manjaro"\nID_LIKE=arch', true, 'sudo pacman -S chromium xorg-xwininfo'],
  [
    'ID="opensuse-tumbleweed"\nID_LIKE="opensuse suse"',
    true,
    'sudo zypper install chromium xwininfo',
  ],
  [
    'ID=debian',
    false,
    'ask whoever looks after this machine to run: apt-get install --no-install-recommends chromium chromium-sandbox x11-utils',
  ],
  ['ID=nixos', true, 'install chromium, x11-utils'],
])('a system that says %j gets its own advice (sudo: %s)', (osRelease, hasSudo, advice) => {
  expect(adviseInstall(['chromium', 'x11-utils'], osRelease, hasSudo)).toBe(advice);
});
