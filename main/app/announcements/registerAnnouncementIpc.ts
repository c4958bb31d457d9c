/*
 * Answers a page's request for the announcements: the feed is read, the web addresses of its media
 * are approved, and only then does the page get it.
 */
import type { MainContext } from '../../context';
import { announcementFeedUrl, createAnnouncementFeed, listFeedMedia } from './announcementFeed';

export function registerAnnouncementIpc({ ipc, shell, approvedMedia }: MainContext): void {
  const readFeed = createAnnouncementFeed(announcementFeedUrl(shell.env));
  ipc.handle('announcements:get', async () => {
    const feed = await readFeed();
    approvedMedia.trustWebAddresses(listFeedMedia(feed));
    return feed;
  });
}
