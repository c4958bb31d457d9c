import { join } from 'node:path';
import type { Shell } from '../../shell';

export interface Directories {
  /** Root of every settings file. */
  userData: string;
  defaultRecordings: string;
  /** Artwork that pages may list and read. */
  assetRoot: string;
  temp: string;
  /** Outlasts a restart, and so lies on a disk. */
  lastingTemp: string;
  /** The application's root. */
  application: string;
  /** The built pages. */
  renderer: string;
  /** Base of the icons. */
  publicAssets: string;
}

export function isDevelopmentMode(env: Shell['env']): boolean {
  return Boolean(env.DEV_SERVER_URL);
}

/**
 * Fixes the folders of this run. In development mode the program keeps a user-data folder of its
 * own, so that it never touches the real one.
 */
export function chooseDirectories({ app, env }: Pick<Shell, 'app' | 'env'>): Directories {
  if (isDevelopmentMode(env))
    app.setFolder('userData', join(app.getFolder('appData'), 'Quillary-dev'));
  const userData = app.getFolder('userData');
  const application = app.getFolder('application');
  const renderer = join(application, 'dist');
  const publicFolder = join(application, 'public');
  return {
    userData,
    defaultRecordings: join(userData, 'recordings'),
    assetRoot: app.isPackaged ? join(app.getFolder('resources'), 'assets') : publicFolder,
    temp: app.getFolder('temp'),
    lastingTemp: app.getFolder('lastingTemp'),
    application,
    renderer,
    publicAssets: isDevelopmentMode(env) ? publicFolder : renderer,
  };
}
