/*
 * Confines a window to the page it shows and hands other web addresses to a function that opens
 * them outside. `attachNavigationPolicy` keeps the current address up to date through the
 * `navigated` event, and both of its rules measure their targets against it. A target that counts
 * as the same origin is dropped silently; of the rest, only http and https addresses without
 * credentials are passed on.
 */
import type { ShellPage } from '../../shell';

function parseUrl(text: string): URL | null {
  return URL.canParse(text) ? new URL(text) : null;
}

function hasCredentials({ username, password }: URL): boolean {
  return username !== '' || password !== '';
}

function isHttp({ protocol }: URL): boolean {
  return protocol === 'http:' || protocol === 'https:';
}

/** A page of a window, as opposed to a worker's or an embedded one. */
export function isWindowPage(page: Pick<ShellPage, 'kind'>): boolean {
  return page.kind === 'window';
}

/** The address in its normal form when the system's browser may open it, else null. */
export function isSafeExternalUrl(text: string): string | null {
  const url = parseUrl(text);
  return url && isHttp(url) && url.hostname !== '' && !hasCredentials(url) ? url.href : null;
}

export function isSameOriginTarget(currentUrl: string, targetUrl: string): boolean {
  const [current, target] = [parseUrl(currentUrl), parseUrl(targetUrl)];
  if (!current || !target || hasCredentials(target)) return false;
  if (isHttp(current) && isHttp(target)) return current.origin === target.origin;
  // File addresses have an opaque origin, which can't tell two files apart, so host and path are
  // compared. `a.html?x=1` and `a.html?x=2` in one folder count as the same, `b.html` doesn't.
  if (current.protocol === 'file:' && target.protocol === 'file:') {
    return current.host === target.host && current.pathname === target.pathname;
  }
  return current.href === target.href;
}

function logOpenFailure(url: string, error: unknown) {
  console.error('[navigation-policy] Failed to open external URL', url, error);
}

/** Keeps a window on its own page; links to elsewhere open in the system's browser. */
export function attachNavigationPolicy(
  page: ShellPage,
  openExternal: (url: string) => Promise<void>,
  reportError: (url: string, error: unknown) => void = logOpenFailure,
): void {
  let currentUrl = page.getUrl();
  page.on('navigated', (url) => {
    currentUrl = url;
  });

  async function openElsewhere(target: string) {
    if (isSameOriginTarget(currentUrl, target)) return;
    const url = isSafeExternalUrl(target);
    if (url === null) return;
    // Both rules discard this promise with `void`, so a failure has to be caught here or it would
    // become an unhandled rejection.
    try {
      await openExternal(url);
    } catch (error) {
      reportError(url, error);
    }
  }

  page.setNavigationRules({
    allowNavigation(target, { isRedirect }) {
      if (isRedirect) return false;
      const url = parseUrl(target);
      // Only the exact text of the current address may load again. One that differs just in its
      // query goes to `openElsewhere`, which drops it as the same origin.
      if (url && target === currentUrl && !hasCredentials(url)) return true;
      void openElsewhere(target);
      return false;
    },
    onWindowRefused: (target) => void openElsewhere(target),
  });
}
