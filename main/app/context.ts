import type { Shell } from '../../shell';
import { createMediaServer, type MediaServer } from '../servers/mediaServer';
import { type AppSettings, createAppSettings } from '../settings/appSettings';
import { createRecordingsFolder, type RecordingsFolder } from '../settings/recordingsFolder';
import { type ActiveMediaState, createActiveMediaState } from './activeMediaState';
import { type ApprovedMedia, createApprovedMedia } from './approvedMedia';
import { type AppWindows, createAppWindows } from './appWindows';
import { chooseDirectories, type Directories } from './directories';
import { createIpc, type Ipc } from './ipc';

/** What every part of the main process works with; made once at start-up, or by a test. */
export interface MainContext extends WindowContext {
  /** Every window that the program opens, and what may be asked of it. */
  readonly windows: AppWindows;
}

/** What the windows themselves are built on. */
export interface WindowContext {
  readonly shell: Shell;
  readonly ipc: Ipc;
  readonly directories: Directories;
  readonly approvedMedia: ApprovedMedia;
  readonly activeMedia: ActiveMediaState;
  readonly recordingsFolder: RecordingsFolder;
  readonly appSettings: AppSettings;
  readonly mediaServer: MediaServer;
}

/** Only before the application is ready: it chooses the folder that everything is kept in. */
export function createMainContext<S extends Shell>(shell: S): MainContext & { shell: S } {
  const directories = chooseDirectories(shell);
  const approvedMedia = createApprovedMedia(directories);
  const context = {
    shell,
    ipc: createIpc(shell),
    directories,
    approvedMedia,
    activeMedia: createActiveMediaState(),
    recordingsFolder: createRecordingsFolder(directories),
    appSettings: createAppSettings(directories, shell.app),
    mediaServer: createMediaServer(approvedMedia),
  };
  return { ...context, windows: createAppWindows(context) };
}
