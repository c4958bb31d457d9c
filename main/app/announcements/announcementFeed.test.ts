/*
 * Checks the address rule, the media listing and the cached reader of the announcement feed
 * without any network. `openFeed` gives the reader a mocked fetch, whose answers the helpers
 * further down build. The tests of the reader fake the date and move it past or behind the cache's
 * lifetime, then put the real clock back at their end.
 */
import { expect, test, vi } from 'vitest';
import { announcementFeedUrl, createAnnouncementFeed, listFeedMedia } from './announcementFeed';

const address = 'https://news.example/feed.json';
const hour = 3_600_000;

test.each([
  [undefined, null],
  ['  ', null],
  ['OFF', null],
  ['http://news.example/', null],
  ['https://someone@news.example/', null],
  [' https://news.example/feed.json ', address],
])('%j leads to the feed at %j', (value, expected) => {
  expect(announcementFeedUrl({ QUILLARY_ANNOUNCEMENTS_URL: value })).toBe(expected);
});

test('only what comes over a secure line is shown of a feed', () => {
  const film = { url: ' https://news.example/a.mp4 ', posterUrl: 'http://news.example/a.png' };
  const announcements = [null, {}, { media: { url: '/wallpapers/a.jpg' } }, { media: film }];
  // The null and the empty object count as announcements without media, and the relative path and
  // the http poster fail the https filter.
  expect(listFeedMedia({ announcements })).toEqual(['https://news.example/a.mp4']);
  expect(listFeedMedia('nothing')).toEqual([]);
});

/** Each answer is given once, the last one from then on. */
function openFeed(...answers: (() => Response | Promise<Response>)[]) {
  // Answers are functions because a response's body can be read only once, so every fetch needs a
  // new one.
  const fetchPage = vi.fn(async () => (answers.length > 1 ? answers.shift()! : answers[0]!)());
  return { read: createAnnouncementFeed(address, fetchPage), fetchPage };
}

test('a feed is fetched once for all who ask, and again after some hours or when the clock is set back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { read, fetchPage } = openFeed(() => new Response('[1]'));
  // The second call comes while the first is in flight and shares its promise.
  expect(await Promise.all([read(), read()])).toEqual([[1], [1]]);
  // The steps add up: at 5 hours the cache still holds, at 7 it is past its 6 hours, and going
  // back 48 makes the age negative.
  for (const [passedMs, fetches] of [
    [5 * hour, 1],
    [2 * hour, 2],
    [-48 * hour, 3],
  ] as const) {
    vi.setSystemTime(Date.now() + passedMs);
    await read();
    expect(fetchPage).toHaveBeenCalledTimes(fetches);
  }
  vi.useRealTimers();
});

const endless = () =>
  new ReadableStream({ pull: (controller) => controller.enqueue(new Uint8Array(100_000)) });
/**
 * The two quotes count as bytes, so 1,000,000 bytes parse to a string of 999,998 characters.
 */
const sized = (bytes: number) => new Response(`"${'x'.repeat(bytes - 2)}"`);
const moved = (location: string) => new Response(null, { status: 302, headers: { location } });

test.each<[string, () => Response | Promise<Response>, string]>([
  ['an error of the server', () => new Response('[]', { status: 500 }), 'returned HTTP 500'],
  ['a feed without an end', () => new Response(endless()), 'too large'],
  ['one byte too many', () => sized(1_000_001), 'too large'],
  ['an open line', () => moved('http://news.example/'), 'unsafe URL'],
  ['a circle', () => moved('/'), 'in a circle'],
  ['no JSON', () => new Response('<html>'), 'JSON'],
])('%s leaves the last good feed', async (_, answer, reason) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const warn = vi.spyOn(console, 'warn').mockReturnValueOnce();
  const { read } = openFeed(() => sized(1_000_000), answer);
  const good = await read();
  expect(good).toHaveLength(999_998);
  vi.setSystemTime(Date.now() + 7 * hour);
  expect(await read()).toBe(good);
  expect(String(warn.mock.lastCall?.[1])).toContain(reason);
  vi.useRealTimers();
});
