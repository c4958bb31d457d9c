import { useEffect, useRef } from 'react';
import { toast } from '../../ui/toasts';
import type { Announcement } from './announcement';
import { dismissAnnouncements, recordAnnouncementImpression } from './announcementStore';
import { useAnnouncements, whenPageShows } from './useAnnouncements';

const MAX_TOASTS = 5;
const SHOWN_SECONDS = 10;

/**
 * Small news at the edge of the window. News that the user doesn't close is shown again the next
 * time.
 */
export function AnnouncementToasts() {
  const { announcements, act } = useAnnouncements('notification');
  const shown = useRef(new Set<string>());
  const actRef = useRef(act);
  actRef.current = act;

  useEffect(() => {
    const show = (announcement: Announcement) => {
      const { id, title, body, action, controls = {} } = announcement;
      if (shown.current.has(id)) return;
      shown.current.add(id);
      recordAnnouncementImpression(id);
      toast(<span className="select-text">{title}</span>, {
        id: `live-announcement:${id}`,
        description: <span className="whitespace-pre-line select-text">{body}</span>,
        duration: 1000 * (announcement.displayDurationSeconds ?? SHOWN_SECONDS),
        closeButton: controls.close !== false,
        // Called only when the user closes the toast, and not when its time is over.
        onDismiss: () => dismissAnnouncements([id]),
        ...(action &&
          controls.action !== false && {
            action: { label: action.label, onClick: () => void actRef.current(announcement) },
          }),
      });
    };
    return whenPageShows(() => announcements.slice(0, MAX_TOASTS).forEach(show));
  }, [announcements]);
  return null;
}
