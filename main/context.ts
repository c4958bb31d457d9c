import type { Shell } from '../shell';
import { createLateFilms } from './ffmpeg/lateFilms';
import { createMediaCopies } from './ffmpeg/mediaCopies';
import { createFfmpegPrograms } from './ffmpeg/nativePrograms';
import { createActiveMediaState } from './ground/activeMediaState';
import { createApprovedMedia } from './ground/approvedMedia';
import { chooseDirectories } from './ground/directories';
import { createIpc } from './ground/ipc';
import { trustedRendererUrls } from './ground/pageAddress';
import { createMediaServer } from './servers/mediaServer';
import { createAppSettings } from './settings/appSettings';
import { createRecentProjects } from './settings/recentProjects';
import { createRecordingsFolder } from './settings/recordingsFolder';
import { type AppWindows, createAppWindows } from './windows/appWindows';
import type { WindowContext } from './windows/windowContext';

/** What every part of the main process works with; made once at start-up, or by a test. */
export interface MainContext extends WindowContext {
  /** Every window that the program opens, and what may be asked of it. */
  readonly windows: AppWindows;
}

/** Only before the application is ready: it chooses the folder that everything is kept in. */
export function createMainContext<S extends Shell>(shell: S): MainContext & { shell: S } {
  const directories = chooseDirectories(shell);
  const approvedMedia = createApprovedMedia(directories);
  const { resolveFfmpegPath, resolveFfprobePath } = createFfmpegPrograms(shell);
  const mediaCopies = createMediaCopies(directories, resolveFfmpegPath);
  shell.app.onQuitCleanup(mediaCopies.deleteMediaCopies);
  const lateFilms = createLateFilms(mediaCopies, resolveFfprobePath);
  const context = {
    shell,
    ipc: createIpc(shell),
    directories,
    approvedMedia,
    lateFilms,
    activeMedia: createActiveMediaState(),
    recordingsFolder: createRecordingsFolder(directories),
    recentProjects: createRecentProjects(directories),
    appSettings: createAppSettings(directories, shell.app),
    mediaServer: createMediaServer({
      approvedMedia,
      pageOrigins: trustedRendererUrls(shell.env).map((url) => new URL(url).origin),
      resolveFfmpegPath,
      mediaCopies,
      lateFilms,
    }),
  };
  return { ...context, windows: createAppWindows(context) };
}
