import { type Application, Ticker } from 'pixi.js';

/**
 * The library tidies up by a clock of its own, for which it asks the browser for frames without end,
 * also when nothing moves. `renderScene` gives it the time instead.
 */
export function stopLibraryClock(): void {
  Ticker.system.autoStart = false;
  Ticker.system.stop();
}

export function renderScene(application: Application): void {
  application.render();
  Ticker.system.update();
}
