/*
 * Pins down the rules by which the program reads its session, opens a debugging port and judges
 * addresses and origins. The cases are plain values in tables, mostly pairs that differ in one
 * detail, so a failing row shows which detail is no longer respected.
 */
import { expect, test } from 'vitest';
import type { Platform } from '../../shell';
import { isApprovedHudUrl, matchesDocumentOrigin } from '../windows/mediaPermissionPolicy';
import { isSafeExternalUrl, isSameOriginTarget } from '../windows/navigationPolicy';
import { browserSwitches } from './browserSwitches';
import { isX11Session } from './gpuSwitches';

// The later rows set variables against each other: `OZONE_PLATFORM` beats the hint, the hint beats
// `XDG_SESSION_TYPE`, and 'auto' is passed over.
test.each([
  [{}, true],
  [{ WAYLAND_DISPLAY: 'wayland-0' }, false],
  [{ WAYLAND_DISPLAY: 'wayland-0', XDG_SESSION_TYPE: 'X11' }, true],
  [{ XDG_SESSION_TYPE: 'wayland' }, false],
  [{ XDG_SESSION_TYPE: 'wayland', QUILLARY_OZONE_PLATFORM_HINT: ' X11 ' }, true],
  [{ QUILLARY_OZONE_PLATFORM_HINT: 'x11', OZONE_PLATFORM: 'wayland' }, false],
  [{ OZONE_PLATFORM: 'auto', XDG_SESSION_TYPE: 'x11' }, true],
])('the session of %j is X11: %s', (env, expected) => {
  expect(isX11Session(env)).toBe(expected);
});

test('the browser opens a debugging port only for developers', () => {
  // The map becomes an object because the matchers below look at properties.
  const switches = (platform: Platform, port: string, isPackaged = false) =>
    Object.fromEntries(
      browserSwitches({ platform, env: { QUILLARY_REMOTE_DEBUG_PORT: port }, app: { isPackaged } }),
    );
  expect(switches('linux', ' 9222 ')).toMatchObject({
    'remote-debugging-port': '9222',
    'disable-features': 'VaapiVideoDecoder,VaapiVideoEncoder',
  });
  for (const port of ['', '80', '922222', '0x99']) {
    expect(switches('linux', port)).not.toHaveProperty('remote-debugging-port');
  }
  // The port is a valid one, so only the packaging can keep the switch away.
  expect(switches('linux', '9222', true)).not.toHaveProperty('remote-debugging-port');
});

// For web pages the scheme counts and a user name spoils the match. For files the path must be
// equal, while query and fragment do not matter.
test.each([
  ['http://app/', 'http://app/other', true],
  ['http://app/', 'https://app/', false],
  ['http://app/', 'http://user@app/', false],
  ['file:///a/index.html?x', 'file:///a/index.html#y', true],
  ['file:///a/index.html', 'file:///b/index.html', false],
  ['about:blank', 'nonsense', false],
])('%s and %s are of one origin: %s', (current, target, expected) => {
  expect(isSameOriginTarget(current, target)).toBe(expected);
});

test('only plain web addresses leave the program', () => {
  // The address comes back normalised, with scheme and host in lower case and a closing slash.
  expect(isSafeExternalUrl('HTTPS://Example.com')).toBe('https://example.com/');
  for (const url of ['javascript:alert(1)', 'file:///etc', 'https://a:b@c.d', 'mailto:a@b.c', '']) {
    expect(isSafeExternalUrl(url)).toBeNull();
  }
});

test.each([
  ['http://app/?windowType=hud-overlay', true],
  ['http://app/?windowType=hud-overlay#part', true],
  ['http://app/?windowType=editor', false],
  ['http://app/?windowType=hud-overlay&more=1', false],
  ['http://app/sub?windowType=hud-overlay', false],
  ['http://app:81/?windowType=hud-overlay', false],
  ['http://user@app/?windowType=hud-overlay', false],
  ['data:text/html,?windowType=hud-overlay', false],
])('%s is the launch bar: %s', (url, expected) => {
  // 'nonsense' stands first in the list to show that an entry which is no address neither throws
  // nor hides the valid one after it.
  expect(isApprovedHudUrl(url, ['nonsense', 'http://app/'])).toBe(expected);
});

// An origin with a path is refused even when it equals the document's address. Browsers give
// 'null' as the origin of file pages, so it fits only a file document.
test.each([
  ['http://app', 'http://app/page', true],
  ['http://app/page', 'http://app/page', false],
  ['null', 'http://app/', false],
  ['null', 'file:///index.html', true],
  ['file:///other', 'file:///index.html', false],
])('the origin %s belongs to %s: %s', (origin, documentUrl, expected) => {
  expect(matchesDocumentOrigin(origin, documentUrl)).toBe(expected);
});
