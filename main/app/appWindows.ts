/*
 * Makes the program's windows from one shared context and merges their methods into a single flat
 * object. Where two parts have a member of the same name, the one spread later wins.
 */
import type { WindowContext } from './context';
import { type CountdownWindow, createCountdownWindowKeeper } from './countdownWindow';
import { createHomeWindow, type HomeWindow } from './homeWindow';
import { createHudWindow, type HudWindow } from './hudWindow';
import { createMainWindow, type MainWindow } from './mainWindow';
import { createQuit } from './quit';
import { createSourceSelector, type SourceSelectorWindow } from './sourceSelectorWindow';

export interface AppWindows
  extends HudWindow,
    MainWindow,
    HomeWindow,
    SourceSelectorWindow,
    CountdownWindow {}

export function createAppWindows(context: WindowContext): AppWindows {
  // Made ahead of the rest because the main window's maker is given the same launch bar methods.
  const hud = createHudWindow(context);
  return {
    ...hud,
    ...createMainWindow(context, hud, createQuit(context.shell)),
    ...createHomeWindow(context),
    ...createSourceSelector(context),
    ...createCountdownWindowKeeper(context),
  };
}
