/*
 * Opens the home window, or brings the one already held in the slot to the front. The slot is what
 * ties the two paths together: create fills it, and openHomeWindow builds a window only when it
 * yields none.
 */
import type { ShellWindow } from '../../shell';
import { pageAddress } from '../ground/pageAddress';
import { cloudServiceQuery } from '../settings/cloudEndpoints';
import { windowIconPath } from './appIcons';
import { recoverFromCrashes } from './crashRecovery';
import { createWindowSlot } from './liveWindow';
import { loadPage } from './loadPage';
import type { WindowContext } from './windowContext';
import { centredIn, noLargerThan } from './windowPlaces';

export interface HomeWindow {
  /** The home window, brought forward or new. */
  openHomeWindow(): ShellWindow;
}

export function createHomeWindow({
  shell,
  directories,
}: Pick<WindowContext, 'shell' | 'directories'>): HomeWindow {
  const { platform, windows, screens, env } = shell;
  const slot = createWindowSlot();

  function create(): ShellWindow {
    const { workArea } = screens.primary();
    const home = windows.create({
      bounds: centredIn(workArea, { width: 1200, height: 800 }),
      minSize: noLargerThan(workArea, { width: 960, height: 640 }),
      title: 'Quillary',
      fixedTitle: true,
      iconPath: windowIconPath(platform, directories),
      backgroundColor: '#040713',
      menuStrip: platform !== 'darwin',
      bridge: true,
    });
    slot.set(home);
    // The listener and the crash recovery are attached before loadPage starts the load, so that
    // neither can miss an event of the first load.
    home.on('ready-to-show', () => home.show());
    recoverFromCrashes(shell, home);
    loadPage(home, pageAddress(env, 'home', cloudServiceQuery(shell)));
    return home;
  }

  return {
    openHomeWindow() {
      const home = slot.get();
      if (!home) return create();
      // A minimised window is restored before it is shown and focused, so one call reaches it from
      // either state.
      if (home.isMinimized()) home.restore();
      home.show();
      home.focus();
      return home;
    },
  };
}
