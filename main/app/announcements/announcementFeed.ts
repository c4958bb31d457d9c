import { isJsonObject } from '../../ground/jsonFileStore';

const fetchLimitMs = 5000;
const maxFeedBytes = 1_000_000;
const maxRedirects = 5;
const cacheLifetimeMs = 6 * 60 * 60 * 1000;

/**
 * The address of the feed. None is built in, so without the variable there are no announcements.
 */
export function announcementFeedUrl(env: Readonly<Record<string, string | undefined>>) {
  const address = env.QUILLARY_ANNOUNCEMENTS_URL?.trim() ?? '';
  const url = URL.canParse(address) ? new URL(address) : null;
  return url?.protocol === 'https:' && !url.username && !url.password ? url.href : null;
}

/**
 * Follows redirects itself: over an unencrypted connection a redirect could lead anywhere, also
 * back to an encrypted one.
 */
async function follow(address: string, fetchPage: typeof fetch, signal: AbortSignal) {
  let url = address;
  for (let redirects = 0; redirects <= maxRedirects; redirects++) {
    const headers = { accept: 'application/json' };
    const response = await fetchPage(url, { headers, redirect: 'manual', signal });
    const location = response.headers.get('location');
    const isRedirect = response.status >= 300 && response.status < 400 && location !== null;
    if (!isRedirect) return response;
    await response.body?.cancel();
    url = new URL(location, url).href;
    if (!url.startsWith('https:')) {
      throw new Error('Announcement feed redirected to an unsafe URL');
    }
  }
  throw new Error('Announcement feed redirects in a circle');
}

async function readFeedText(response: Response): Promise<string> {
  const tooLarge = () => new Error('Announcement feed is too large');
  if (Number(response.headers.get('content-length')) > maxFeedBytes) {
    await response.body?.cancel();
    throw tooLarge();
  }
  const pieces: Uint8Array[] = [];
  let length = 0;
  for await (const piece of response.body ?? []) {
    length += piece.byteLength;
    if (length > maxFeedBytes) throw tooLarge();
    pieces.push(piece);
  }
  return new TextDecoder().decode(Buffer.concat(pieces));
}

async function fetchAnnouncementFeed(address: string, fetchPage: typeof fetch): Promise<unknown> {
  const response = await follow(address, fetchPage, AbortSignal.timeout(fetchLimitMs));
  if (!response.ok) {
    await response.body?.cancel();
    throw new Error(`Announcement feed returned HTTP ${response.status}`);
  }
  return JSON.parse(await readFeedText(response));
}

/**
 * Answers the feed as it came, or null. A good answer is kept for some hours. After a failure the
 * last good answer is used, without a message to the user.
 */
export function createAnnouncementFeed(
  address: string | null,
  fetchPage: typeof fetch = fetch,
): () => Promise<unknown> {
  let cached: { feed: unknown; at: number } | null = null;
  let inFlight: Promise<unknown> | null = null;

  async function load(from: string): Promise<unknown> {
    try {
      cached = { feed: await fetchAnnouncementFeed(from, fetchPage), at: Date.now() };
    } catch (error) {
      console.warn('Failed to load announcement feed:', error);
    }
    return cached?.feed ?? null;
  }

  return async () => {
    if (address === null) return null;
    // Negative when the clock was set back; the age of the stored feed is then unknown.
    const ageMs = cached ? Date.now() - cached.at : -1;
    if (cached && ageMs >= 0 && ageMs < cacheLifetimeMs) return cached.feed;
    inFlight ??= load(address).finally(() => {
      inFlight = null;
    });
    return inFlight;
  };
}

const readObject = (value: unknown) => (isJsonObject(value) ? value : {});

/** What pages may show of a feed: its pictures and films, over a secure line. */
export function listFeedMedia(feed: unknown): string[] {
  const { announcements } = readObject(feed);
  if (!Array.isArray(announcements)) return [];
  return announcements
    .map((announcement) => readObject(readObject(announcement).media))
    .flatMap(({ url, posterUrl }) => [url, posterUrl])
    .filter((url) => typeof url === 'string')
    .map((url) => url.trim())
    .filter((url) => /^https:/i.test(url));
}
