import { useEffect, useRef, useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { toast } from '../../ui/toasts';
import { describeError } from '../document/describeError';
import type { Announcement } from './announcement';
import {
  dismissAnnouncements,
  type EditorAnnouncements,
  loadEditorAnnouncements,
  recordAnnouncementImpression,
  runAnnouncementAction,
} from './announcementStore';

/** Calls back as soon as the window is visible; returns the way to stop. */
export function whenPageShows(action: () => void): () => void {
  const check = () => {
    if (document.visibilityState !== 'visible') return;
    document.removeEventListener('visibilitychange', check);
    action();
  };
  document.addEventListener('visibilitychange', check);
  check();
  return () => document.removeEventListener('visibilitychange', check);
}

/** The announcements of one kind, as they were when the window opened. */
export function useAnnouncements(presentation: Announcement['presentation']) {
  const { t } = useI18n();
  const [{ aspectRatio, announcements }, setLoaded] = useState<EditorAnnouncements>({
    aspectRatio: '4:3',
    announcements: [],
  });
  useEffect(() => {
    let isCurrent = true;
    void loadEditorAnnouncements().then((loaded) => {
      if (!isCurrent) return;
      const ofKind = loaded.announcements.filter((each) => each.presentation === presentation);
      if (ofKind.length > 0) setLoaded({ ...loaded, announcements: ofKind });
    });
    return () => {
      isCurrent = false;
    };
  }, [presentation]);

  const drop = (id: string) =>
    setLoaded((current) => ({
      ...current,
      announcements: current.announcements.filter((each) => each.id !== id),
    }));
  /** Dismissed announcements don't come back, also not when the editor opens again. */
  const dismiss = (id: string) => {
    dismissAnnouncements([id]);
    drop(id);
  };
  return {
    aspectRatio,
    announcements,
    drop,
    dismiss,
    /** Does what the announcement's button says, and removes the announcement. */
    async act({ id, action }: Announcement) {
      if (!action) return;
      const failed = t('common.announcements.openFailed');
      try {
        const { success, error } = await runAnnouncementAction(action);
        if (success) dismiss(id);
        else toast.error(error || failed);
      } catch (error) {
        toast.error(`${failed} ${describeError(error)}`);
      }
    },
  };
}

/**
 * Announcements that were counted since the window opened. The components that show them may be
 * made anew.
 */
const counted = new Set<string>();

/** Counts an announcement as seen, once for each opening of the window. */
export function useImpression(id: string | undefined): void {
  useEffect(() => {
    if (id === undefined || counted.has(id)) return;
    return whenPageShows(() => {
      counted.add(id);
      recordAnnouncementImpression(id);
    });
  }, [id]);
}

/** Closes an announcement after the time for which it wants to be shown. */
export function useDisplayTime(announcement: Announcement | undefined, onOver: () => void): void {
  const over = useRef(onOver);
  over.current = onOver;
  useEffect(() => {
    const seconds = announcement?.displayDurationSeconds;
    if (!seconds) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stopWaiting = whenPageShows(() => {
      timer = setTimeout(() => over.current(), seconds * 1000);
    });
    return () => {
      stopWaiting();
      clearTimeout(timer);
    };
  }, [announcement]);
}
