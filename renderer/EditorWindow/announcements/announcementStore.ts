/*
 * Keeps the dismissed ids and the impression counts in the app settings, runs what a button leads
 * to, and builds the list for the editor. Loading gets the raw feed over the bridge, normalizes
 * it, and then selects from it by the stored ids and counts, the program's version and the
 * audience.
 */
import { findBridge } from '../../../bridge/page';
import { readStoredSetting, writeStoredSetting } from '../../appSettings';
import { isRecord } from '../../project/readValue';
import { OPEN_EDITOR_SECTION_EVENT } from '../document/connectEditorUi';
import type { Announcement, AnnouncementAction } from './announcement';
import { normalizeAnnouncementFeed } from './readAnnouncementFeed';
import { selectAnnouncements } from './selectAnnouncements';

const dismissedKey = 'dismissedAnnouncementIds';
const impressionsKey = 'announcementImpressionCounts';
const MAX_DISMISSED = 200;

export function readDismissedAnnouncementIds(): string[] {
  const stored = readStoredSetting(dismissedKey);
  return Array.isArray(stored)
    ? stored.filter((id) => typeof id === 'string').slice(-MAX_DISMISSED)
    : [];
}

export function dismissAnnouncements(ids: readonly string[]): void {
  // The Set keeps an id at its first place, so dismissing it again doesn't make it newer. The
  // slice drops the oldest ids beyond the limit.
  const dismissed = [...new Set([...readDismissedAnnouncementIds(), ...ids])];
  writeStoredSetting(dismissedKey, dismissed.slice(-MAX_DISMISSED));
}

/** How often each announcement was shown. */
export function readAnnouncementImpressions(): Record<string, number> {
  const stored = readStoredSetting(impressionsKey);
  const entries = isRecord(stored) ? Object.entries(stored) : [];
  return Object.fromEntries(
    entries.filter(
      (entry): entry is [string, number] => Number.isInteger(entry[1]) && Number(entry[1]) >= 0,
    ),
  );
}

export function recordAnnouncementImpression(id: string): void {
  // Builds on the checked counts, so malformed entries are gone from the setting after the next
  // write.
  const counts = readAnnouncementImpressions();
  writeStoredSetting(impressionsKey, { ...counts, [id]: (counts[id] ?? 0) + 1 });
}

/** Opens what an announcement's button leads to. */
export async function runAnnouncementAction(
  action: AnnouncementAction,
): Promise<{ success: boolean; error?: string }> {
  if (action.section) {
    window.dispatchEvent(new CustomEvent(OPEN_EDITOR_SECTION_EVENT, { detail: action.section }));
    return { success: true };
  }
  // A bridge that can't open addresses counts as a failure without an error text.
  return (await findBridge().openExternalUrl?.(action.url)) ?? { success: false };
}

export interface EditorAnnouncements {
  aspectRatio: string;
  announcements: Announcement[];
}

/** What the editor has to tell now; nothing when there is no feed. */
export async function loadEditorAnnouncements(): Promise<EditorAnnouncements> {
  const bridge = findBridge();
  // Each call has its own fallback, so a failure of one doesn't lose the other's result. A null
  // feed becomes an empty list below, and a missing version counts as 0.0.0.
  const [appVersion, raw] = await Promise.all([
    bridge.getAppVersion?.().catch(() => undefined),
    bridge.getAnnouncements?.().catch(() => null),
  ]);
  const { settings, announcements } = normalizeAnnouncementFeed(raw);
  return {
    aspectRatio: settings.aspectRatio ?? '4:3',
    announcements: selectAnnouncements(announcements, {
      dismissedIds: new Set(readDismissedAnnouncementIds()),
      impressionCounts: readAnnouncementImpressions(),
      appVersion: appVersion ?? '0.0.0',
      audience: 'editor',
    }),
  };
}
