/*
 * Shows the first of the banner announcements as a single strip, or nothing when the list is
 * empty. The display timer is given drop, while the close button calls dismiss, so an expired
 * banner isn't treated as one that the user has closed.
 */
import { XIcon } from '@phosphor-icons/react';
import { useI18n } from '../../locales/i18n';
import { ActionIcon } from './ActionIcon';
import { useAnnouncements, useDisplayTime, useImpression } from './useAnnouncements';

/** One line under the header. */
export function AnnouncementBanner() {
  const { t } = useI18n();
  const { announcements, drop, dismiss, act } = useAnnouncements('banner');
  const [announcement] = announcements;
  useImpression(announcement?.id);
  useDisplayTime(announcement, () => announcement && drop(announcement.id));
  // This return has to stay below the hooks: React needs them in the same order on each render, so
  // they are called with undefined when there is no announcement.
  if (!announcement) return null;
  const { id, title, body, action, controls = {} } = announcement;
  return (
    <div className="relative flex min-h-8 shrink-0 items-center justify-center gap-3 bg-ink px-10 py-1.5 text-sm text-canvas">
      <p className="select-text">
        <strong className="font-semibold">{title}</strong>
        <span aria-hidden> — </span>
        {body}
      </p>
      {action && controls.action !== false && (
        <button
          type="button"
          onClick={() => act(announcement)}
          className="inline-flex shrink-0 items-center gap-1 font-medium underline underline-offset-2"
        >
          {action.label}
          <ActionIcon action={action} />
        </button>
      )}
      {controls.close !== false && (
        <button
          type="button"
          aria-label={t('common.announcements.dismiss')}
          onClick={() => dismiss(id)}
          className="absolute right-2 grid size-6 place-items-center rounded-tag opacity-70 hover:opacity-100"
        >
          <XIcon size={14} />
        </button>
      )}
    </div>
  );
}
