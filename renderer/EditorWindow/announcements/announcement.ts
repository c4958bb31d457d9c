import type { EditorSection } from '../document/editorUiStore';

/** Where a button of an announcement leads: to a page in the user's browser, or to a panel. */
export type AnnouncementAction = { label: string } & (
  | { url: string; section?: undefined }
  | { section: EditorSection; url?: undefined }
);

export interface AnnouncementMediaSource {
  type: 'image' | 'video';
  url: string;
  alt?: string;
  posterUrl?: string;
}

/** What the user may do with an announcement; what is left out is allowed. */
export interface AnnouncementControls {
  close?: boolean;
  dismiss?: boolean;
  action?: boolean;
  navigation?: boolean;
  indicators?: boolean;
}

/** A short piece of news. Without a presentation it comes as a dialog. */
export interface Announcement {
  id: string;
  title: string;
  body: string;
  presentation?: 'notification' | 'banner' | 'export';
  audience: 'all' | 'editor';
  /** -100 to 100; the highest comes first. */
  priority: number;
  mediaMode?: 'cover' | 'banner';
  displayDurationSeconds?: number;
  maxImpressions?: number;
  controls?: AnnouncementControls;
  media?: AnnouncementMediaSource;
  action?: AnnouncementAction;
  startsAt?: string;
  endsAt?: string;
  minVersion?: string;
  maxVersion?: string;
}

export interface AnnouncementFeed {
  settings: {
    /** The shape of the dialog, "4:3". */
    aspectRatio?: string;
  };
  announcements: Announcement[];
}
