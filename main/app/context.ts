import type { Shell } from '../../shell';
import type { AppSettings } from '../settings/appSettings';
import type { RecordingsFolder } from '../settings/recordingsFolder';
import type { ActiveMediaState } from './activeMediaState';
import type { ApprovedMedia } from './approvedMedia';
import type { Directories } from './directories';
import type { Ipc } from './ipc';

/** What every part of the main process works with; made once at start-up, or by a test. */
export interface MainContext {
  readonly shell: Shell;
  readonly ipc: Ipc;
  readonly directories: Directories;
  readonly approvedMedia: ApprovedMedia;
  readonly activeMedia: ActiveMediaState;
  readonly recordingsFolder: RecordingsFolder;
  readonly appSettings: AppSettings;
}
