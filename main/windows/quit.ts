import type { Shell } from '../../shell';

/** Whether the program is about to end: a quit has been asked for and nobody has refused it. */
export interface Quit {
  isQuitting(): boolean;
  /** The user has refused to quit. */
  abandonQuit(): void;
  /** Takes up a quit that had to wait for an answer. */
  continueQuit(): void;
  /**
   * Ends the program because the session ends, or because someone has ended it by a signal. A
   * recording stops where it is and is offered at the next start.
   */
  quitBySignal(code: number): void;
  isQuittingBySignal(): boolean;
}

export function createQuit({ app }: Pick<Shell, 'app'>): Quit {
  let isQuitting = false;
  let isBySignal = false;
  app.on('before-quit', () => {
    isQuitting = true;
  });
  return {
    isQuitting: () => isQuitting,
    abandonQuit() {
      isQuitting = false;
      isBySignal = false;
    },
    continueQuit: () => app.quit(),
    quitBySignal(code) {
      isBySignal = true;
      app.quit(code);
    },
    isQuittingBySignal: () => isBySignal,
  };
}
