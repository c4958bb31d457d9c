import type { MainContext } from '../context';
import { announcementFeedUrl, createAnnouncementFeed } from './announcementFeed';

export function registerAnnouncementIpc({ ipc, shell }: MainContext): void {
  ipc.handle('announcements:get', createAnnouncementFeed(announcementFeedUrl(shell.env)));
}
