import { pageOrigin, type Shell } from '../../shell';
import { isDevelopmentMode } from './directories';

type WindowType =
  'hud-overlay' | 'update-toast' | 'editor' | 'home' | 'source-selector' | 'countdown';

const pageBase = `${pageOrigin}/`;

export function pageAddress(
  env: Shell['env'],
  windowType: WindowType,
  query: Record<string, string> = {},
): string {
  const base = isDevelopmentMode(env) ? env.DEV_SERVER_URL! : pageBase;
  return `${base}?${new URLSearchParams({ windowType, ...query })}`;
}

/** The addresses, without query, under which our own pages are served. */
export function trustedRendererUrls(env: Shell['env']): string[] {
  return isDevelopmentMode(env) ? [env.DEV_SERVER_URL!, pageBase] : [pageBase];
}
