// @vitest-environment jsdom
import { act, createElement } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listExportTips } from '../header/useExportTips';
import type { Announcement } from './announcement';
import {
  dismissAnnouncements,
  readAnnouncementImpressions,
  readDismissedAnnouncementIds,
  recordAnnouncementImpression,
  runAnnouncementAction,
} from './announcementStore';
import {
  normalizeAnnouncementFeed,
  readAspectRatioText,
  readSafeUrl,
  sanitizeAnnouncement,
} from './readAnnouncementFeed';
import { compareAppVersions, selectAnnouncements } from './selectAnnouncements';
import { useImpression } from './useAnnouncements';

/**
 * Takes the place of the stored settings. The bridge below reads and writes this map, so a test
 * can put in malformed values and look at what was written.
 */
const settings = new Map<string, unknown>();
beforeEach(() => {
  settings.clear();
  globalThis.quillaryBridge = {
    getAppSetting: (key) => (settings.get(key) ?? null) as never,
    setAppSetting: (key, value) => {
      settings.set(key, value);
      return true as never;
    },
  };
});
afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

const given = { id: 'a', title: 'News', body: 'All of it' };
/**
 * The given fields plus the two that sanitizing fills in by itself. The expected results below
 * name only what differs from this.
 */
const plain: Announcement = { ...given, audience: 'all', priority: 0 };

// Each row lays its fields over the given announcement. Null means that the whole of it is
// refused, an empty object that only the odd field is left out. A title of 161 characters is one
// too long; 2.6 seconds round to 3, the least that is taken, and 2.4 round to 2.
test.each<[string, object, Partial<Announcement> | null]>([
  ['a title that is too long', { title: 'x'.repeat(161) }, null],
  ['no text', { body: '  ' }, null],
  ['a high priority', { priority: 250 }, { priority: 100 }],
  ['a priority in words', { priority: '5' }, {}],
  ['a time that is rounded up', { displayDurationSeconds: 2.6 }, { displayDurationSeconds: 3 }],
  ['a time that is too short', { displayDurationSeconds: 2.4 }, {}],
  ['fields that nobody knows', { onclick: 'steal()', __proto__: { admin: true } }, {}],
  ['no date', { startsAt: 'soon' }, {}],
  ['an open line', { action: { label: 'Go', url: 'http://a.example' } }, {}],
  ['a script', { action: { label: 'Go', url: 'javascript:alert(1)' } }, {}],
  ['two aims', { action: { label: 'Go', url: 'https://a.example', section: 'cursor' } }, {}],
  [
    'a panel',
    { action: { label: 'Go', section: 'cursor', more: 1 } },
    { action: { label: 'Go', section: 'cursor' } },
  ],
  ['a panel that is none', { action: { label: 'Go', section: 'clip' } }, {}],
  [
    'a picture of our own',
    { media: { type: 'image', url: '/a.png', posterUrl: '/b.png' } },
    { media: { type: 'image', url: '/a.png' } },
  ],
  [
    'a picture in a toast',
    { presentation: 'notification', media: { type: 'image', url: '/a.png' } },
    { presentation: 'notification' },
  ],
  ['controls', { controls: { close: false, dismiss: 'no' } }, { controls: { close: false } }],
])('an announcement with %s', (_, fields, expected) => {
  // The && lets null through, so a refused announcement is compared with null itself.
  expect(sanitizeAnnouncement({ ...given, ...fields })).toEqual(
    expected && { ...plain, ...expected },
  );
});

// The second and third addresses begin with a slash but name another host. They fail the pattern
// for the program's own files, and without a base they can't be parsed as a URL either.
test.each([
  ['/media/a.png', true],
  ['//a.example/a.png', false],
  ['/\\a.example/a.png', false],
  ['https://me@a.example/', false],
  ['data:image/png;base64,AA', false],
  [' https://a.example/a.png', true],
])('the address %j may be shown: %s', (url, isSafe) => {
  // An accepted address comes back trimmed but otherwise as it was written.
  expect(readSafeUrl(url, true)).toBe(isSafe ? url.trim() : undefined);
});

test('a feed is taken as far as it is one', () => {
  const many = Array.from({ length: 60 }, (_, index) => ({ ...given, id: `${index}` }));
  expect(normalizeAnnouncementFeed({ announcements: many }).announcements).toHaveLength(50);
  expect(normalizeAnnouncementFeed({ announcements: {} })).toEqual({
    settings: {},
    announcements: [],
  });
  // 1:3 is about 0.33 and below the limit of 0.4, while 3:1 lies exactly on the upper limit. 1000
  // has too many digits, and 0:0 gives NaN, which fails both comparisons.
  const shapes = ['016:009', '1:3', '3:1', '1000:1', '0:0'].map(readAspectRatioText);
  expect(shapes).toEqual(['16:9', undefined, '3:1', undefined, undefined]);
});

// Parts are compared as numbers, so 10 is above 9. A missing part counts as 0, and neither a
// leading v nor a beta suffix makes a difference.
test.each([
  ['v1.2.3-beta.1', '1.2.3', 0],
  ['1.10.0', '1.9.0', 1],
  ['1.2', '1.2.0', 0],
  ['2', '10', -1],
] as const)('version %s against %s: %i', (first, second, expected) => {
  expect(compareAppVersions(first, second)).toBe(expected);
});

test('a user sees what is for him, the most important first', () => {
  // The first and the last entry share the id "a", and the later one is expected to win. A
  // maxVersion of 1.9 still admits 1.9.0, but a minVersion of 1.10 doesn't.
  const list: Announcement[] = [
    plain,
    { ...plain, id: 'dismissed' },
    { ...plain, id: 'often seen', maxImpressions: 2 },
    { ...plain, id: 'over', endsAt: '2026-01-01' },
    { ...plain, id: 'coming', startsAt: '2026-12-01' },
    { ...plain, id: 'for newer ones', minVersion: '1.10' },
    { ...plain, id: 'important', priority: 5, maxVersion: '1.9' },
    { ...plain, title: 'Newer news' },
  ];
  // A fixed now keeps the start and end dates from depending on the day of the run.
  const selected = selectAnnouncements(list, {
    dismissedIds: new Set(['dismissed']),
    impressionCounts: { 'often seen': 2 },
    appVersion: '1.9.0',
    audience: 'editor',
    now: Date.parse('2026-06-01'),
  });
  expect(selected.map(({ title, id }) => `${id}: ${title}`)).toEqual([
    'important: News',
    'a: Newer news',
  ]);
});

test('what was dismissed and seen is remembered, the newest 200 of it', () => {
  // 201 ids push out "0", which leaves "1" as the oldest. Dismissing "1" again neither adds an
  // entry nor moves it to the newer end.
  dismissAnnouncements(Array.from({ length: 201 }, (_, index) => `${index}`));
  dismissAnnouncements(['1']);
  expect(readDismissedAnnouncementIds()).toHaveLength(200);
  expect(readDismissedAnnouncementIds()[0]).toBe('1');
  // The negative count and the fractional one are ignored on reading, so they are missing from
  // what is written back.
  settings.set('announcementImpressionCounts', { a: 1, b: -1, c: 0.5 });
  recordAnnouncementImpression('a');
  expect(settings.get('announcementImpressionCounts')).toEqual({ a: 2 });
  expect(readAnnouncementImpressions()).toEqual({ a: 2 });
});

function Tip() {
  useImpression('tip');
  return null;
}

test('an announcement counts once for each opening of the window, however often its place is shown', async () => {
  // Tells React that updates are wrapped in act; otherwise it logs warnings.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // The component is mounted and removed twice within one page. A count of 1 shows that the memory
  // of what was counted outlives the component.
  for (let opened = 0; opened < 2; opened++) {
    const root = createRoot(document.createElement('div'));
    await act(async () => root.render(createElement(Tip)));
    await act(async () => root.unmount());
  }
  expect(readAnnouncementImpressions()).toEqual({ tip: 1 });
});

test('a button opens a panel here or a page in the browser', async () => {
  // The error text tells the bridge's own answer from the fallback, which has none.
  const openExternalUrl = vi.fn(async () => ({ success: false as const, error: 'No browser' }));
  Object.assign(globalThis.quillaryBridge!, { openExternalUrl });
  const opened = vi.fn((event: Event) => (event as CustomEvent).detail);
  // The event name is written out, so a changed constant makes this test fail.
  window.addEventListener('quillary:open-editor-section', opened);
  expect(await runAnnouncementAction({ label: 'Go', section: 'cursor' })).toEqual({
    success: true,
  });
  expect(opened).toHaveReturnedWith('cursor');
  const page = { label: 'Go', url: 'https://a.example/' };
  expect(await runAnnouncementAction(page)).toEqual({ success: false, error: 'No browser' });
});

test('announcements take turns with the tips of an export', () => {
  // One announcement goes between two tips. Its body has a line break and is too long: the break
  // becomes a single space, and the text ends after 219 characters with an ellipsis.
  const tips = listExportTips(['one', 'two'], [{ ...plain, body: `long\n ${'x'.repeat(300)}` }]);
  expect(tips.map(({ text }) => text.slice(0, 11))).toEqual(['one', 'News — long', 'two']);
  expect(tips[1]).toMatchObject({ announcementId: 'a', text: expect.stringMatching(/^.{219}…$/) });
});
