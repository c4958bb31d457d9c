/*
 * Gathers the services that windows need in one type, so they can be handed over together. It
 * consists of types and leaves no code at run time. Readonly fixes the references only: the
 * objects behind them, such as activeMedia, can still change.
 */
import type { Shell } from '../../shell';
import type { MediaServer } from '../servers/mediaServer';
import type { AppSettings } from '../settings/appSettings';
import type { RecordingsFolder } from '../settings/recordingsFolder';
import type { ActiveMediaState } from './activeMediaState';
import type { ApprovedMedia } from './approvedMedia';
import type { Directories } from './directories';
import type { Ipc } from './ipc';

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
