import { join } from 'node:path';

/** Where the small copies of videos lie that are on their way to the online service. */
export const proxiesFolderIn = (userData: string): string =>
  join(userData, 'quillary-media', 'proxies');
