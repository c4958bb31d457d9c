/*
 * Builds the parts that manage the program's windows from one context and merges their functions
 * into a single object. They share one quit state where closing matters: the HUD and the main
 * window both get it. The HUD comes before the others because the main window takes it whole and
 * the update toast takes its getter.
 */
import { type CountdownWindow, createCountdownWindowKeeper } from './countdownWindow';
import { createHomeWindow, type HomeWindow } from './homeWindow';
import { createHudWindow, type HudWindow } from './hud/hudWindow';
import { createMainWindow, type MainWindow } from './mainWindow';
import { createQuit, type Quit } from './quit';
import { createSourceSelector, type SourceSelectorWindow } from './sourceSelectorWindow';
import { createUpdateToastWindowKeeper, type UpdateToastWindow } from './updateToastWindow';
import type { WindowContext } from './windowContext';

export interface AppWindows
  extends HudWindow,
    MainWindow,
    HomeWindow,
    SourceSelectorWindow,
    CountdownWindow,
    UpdateToastWindow,
    Pick<Quit, 'quitBySignal' | 'isQuittingBySignal'> {}

export function createAppWindows(context: WindowContext): AppWindows {
  const quit = createQuit(context.shell);
  const hud = createHudWindow(context, quit);
  // The spreads put all names side by side, so a name returned by two parts would silently keep
  // the later one.
  return {
    quitBySignal: quit.quitBySignal,
    isQuittingBySignal: quit.isQuittingBySignal,
    ...hud,
    ...createMainWindow(context, hud, quit),
    ...createHomeWindow(context),
    ...createSourceSelector(context),
    ...createCountdownWindowKeeper(context),
    ...createUpdateToastWindowKeeper(context, hud.getHudWindow),
  };
}
