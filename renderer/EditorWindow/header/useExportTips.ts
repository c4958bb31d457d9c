/*
 * Picks the text to read during an export, mixing built-in tips with announcements and moving on
 * by timer. The position is kept at module level as well as in state, so a component mounted later
 * starts where the previous one stopped.
 */
import { useEffect, useMemo, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import type { Announcement } from '../announcements/announcement';
import { useAnnouncements, useImpression } from '../announcements/useAnnouncements';

const TIP_SECONDS = 6;
const MAX_LENGTH = 220;

const TIPS = ['editor.exportTips.autoZooms', 'editor.exportTips.cursorAppearance'] as const;

interface ExportTip {
  text: string;
  seconds: number;
  announcementId?: string;
}

function tipOf({ id, title, body, displayDurationSeconds }: Announcement): ExportTip {
  // Line breaks and runs of spaces become one space. A text of 230 characters is cut to 219 plus
  // the ellipsis, so the limit of 220 includes it.
  const text = `${title} — ${body}`.replace(/\s+/g, ' ').trim();
  const isLong = text.length > MAX_LENGTH;
  return {
    text: isLong ? `${text.slice(0, MAX_LENGTH - 1).trimEnd()}…` : text,
    seconds: displayDurationSeconds ?? TIP_SECONDS,
    announcementId: id,
  };
}

/** Our own tips and the announcements take turns. */
export function listExportTips(
  texts: readonly string[],
  announcements: readonly Announcement[],
): ExportTip[] {
  const news = announcements.map(tipOf);
  const own = texts.map((text) => ({ text, seconds: TIP_SECONDS }));
  // Own tips A, B and news X, Y, Z give A, X, B, Y, Z: the longer list simply runs on.
  return Array.from({ length: Math.max(own.length, news.length) }).flatMap((_, index) =>
    [own[index], news[index]].filter((tip) => tip !== undefined),
  );
}

/** The tips go on where the last export has left them. */
let lastIndex = 0;

/** Something to read while an export runs; null while none does. */
export function useExportTips(isActive: boolean): string | null {
  const { t } = useI18n();
  const { announcements } = useAnnouncements('export');
  const tips = useMemo(
    () =>
      listExportTips(
        TIPS.map((key) => t(key)),
        announcements,
      ),
    [t, announcements],
  );
  const [index, setIndex] = useState(lastIndex);
  // The index only grows, so it is wrapped here: 5 with two tips gives 1.
  const tip = isActive ? tips[index % tips.length] : undefined;
  useImpression(tip?.announcementId);
  useEffect(() => {
    lastIndex = index;
  }, [index]);
  useEffect(() => {
    if (!tip) return;
    const timer = setTimeout(() => setIndex((shown) => shown + 1), tip.seconds * 1000);
    return () => clearTimeout(timer);
  }, [tip]);
  return tip?.text ?? null;
}
