import type { Announcement } from './announcement';

function versionParts(version: string): number[] {
  const [release = ''] = version.trim().replace(/^v/i, '').split('-');
  return release.split('.').map((part) => Number.parseInt(part, 10) || 0);
}

/** 1 when the first is newer, -1 when it is older: "1.10" is newer than "1.9". */
export function compareAppVersions(first: string, second: string): -1 | 0 | 1 {
  const [a, b] = [versionParts(first), versionParts(second)];
  for (let i = 0; i < Math.max(a.length, b.length); i++) {
    const difference = (a[i] ?? 0) - (b[i] ?? 0);
    if (difference !== 0) return difference > 0 ? 1 : -1;
  }
  return 0;
}

interface AnnouncementSelection {
  dismissedIds: ReadonlySet<string>;
  impressionCounts?: Readonly<Record<string, number>>;
  appVersion: string;
  audience: 'editor';
  now?: number;
}

/** What a user gets to see, in the order in which it is shown. */
export function selectAnnouncements(
  announcements: readonly Announcement[],
  {
    dismissedIds,
    impressionCounts = {},
    appVersion,
    audience,
    now = Date.now(),
  }: AnnouncementSelection,
): Announcement[] {
  // The later one of two with the same id takes the place of the earlier.
  const merged = new Map(announcements.map((announcement) => [announcement.id, announcement]));
  return [...merged.values()]
    .filter(
      ({ id, maxImpressions, startsAt, endsAt, minVersion, maxVersion, ...announcement }) =>
        !dismissedIds.has(id) &&
        (impressionCounts[id] ?? 0) < (maxImpressions ?? Number.POSITIVE_INFINITY) &&
        ['all', audience].includes(announcement.audience) &&
        !(startsAt && Date.parse(startsAt) > now) &&
        !(endsAt && Date.parse(endsAt) < now) &&
        !(minVersion && compareAppVersions(appVersion, minVersion) < 0) &&
        !(maxVersion && compareAppVersions(appVersion, maxVersion) > 0),
    )
    .sort((a, b) => b.priority - a.priority);
}
