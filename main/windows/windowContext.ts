/*
 * Declares the shared services that window code receives as one object. Functions name only what
 * they use through `Pick`, as `createSourceSelector` does with `shell` and `directories`, so a
 * smaller object will do for them. `readonly` fixes the references, not the state behind them.
 */
import type { Shell } from '../../shell';
import type { LateFilms } from '../ffmpeg/lateFilms';
import type { ActiveMediaState } from '../ground/activeMediaState';
import type { ApprovedMedia } from '../ground/approvedMedia';
import type { Directories } from '../ground/directories';
import type { Ipc } from '../ground/ipc';
import type { MediaServer } from '../servers/mediaServer';
import type { AppSettings } from '../settings/appSettings';
import type { RecentProjects } from '../settings/recentProjects';
import type { RecordingsFolder } from '../settings/recordingsFolder';

/** What the windows themselves are built on. */
export interface WindowContext {
  readonly shell: Shell;
  readonly ipc: Ipc;
  readonly directories: Directories;
  readonly approvedMedia: ApprovedMedia;
  readonly lateFilms: LateFilms;
  readonly activeMedia: ActiveMediaState;
  readonly recordingsFolder: RecordingsFolder;
  readonly recentProjects: RecentProjects;
  readonly appSettings: AppSettings;
  readonly mediaServer: MediaServer;
}
