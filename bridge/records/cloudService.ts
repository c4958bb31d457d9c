/** Where the online service is reached; none ends with a slash. */
export interface CloudEndpoints {
  /** The paths of the REST calls follow it. */
  apiUrl: string;
  /** Tells how the processing of an upload goes on. */
  wsUrl: string;
  /** GraphQL. */
  hasuraUrl: string;
  /** Pictures, sounds and exported files. */
  cdnUrl: string;
  /** The website. */
  studioUrl: string;
  /** The list of voices, a JSON file. */
  voicesUrl: string;
}

const cdnUrl = 'https://cdn.quillary.example';

/**
 * A build for a real service names it here. These addresses are reserved and lead nowhere: with
 * them the program offers nothing that needs the service.
 */
export const builtInEndpoints: Omit<CloudEndpoints, 'wsUrl'> = {
  apiUrl: 'https://api.quillary.example',
  hasuraUrl: 'https://graphql.quillary.example/v1/graphql',
  cdnUrl,
  studioUrl: 'https://studio.quillary.example',
  voicesUrl: `${cdnUrl}/quillary/media/config/voices.json`,
};

/** Names that end like this are reserved for examples, and nobody answers there. */
export function leadsNowhere(address: string): boolean {
  return !URL.canParse(address) || new URL(address).hostname.endsWith('.example');
}

/** Files may come from here, too. */
export const deliveryHosts: readonly string[] = [
  new URL(cdnUrl).hostname,
  'media.quillary.example',
];

/** What the service stores is named by an address, or by a path on one of its hosts. */
export function resolveCdnUrl(pathOrUrl: string, base: string): string {
  if (/^https?:\/\//i.test(pathOrUrl)) return pathOrUrl;
  return `${base.replace(/\/+$/, '')}/${pathOrUrl.replace(/^\/+/, '')}`;
}

/** Where a screenshot of an article is; null without one. */
export function articleAssetUrl(pathOrUrl: string | undefined): string | null {
  return pathOrUrl ? resolveCdnUrl(pathOrUrl, builtInEndpoints.cdnUrl) : null;
}
