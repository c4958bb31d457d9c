import type { Shell } from '../../shell';

/** Whether the program is about to end: a quit has been asked for and nobody has refused it. */
export interface Quit {
  isQuitting(): boolean;
  /** The user wants to stay. */
  abandonQuit(): void;
  /** Takes up a quit that had to wait for an answer. */
  continueQuit(): void;
}

export function createQuit({ app }: Pick<Shell, 'app'>): Quit {
  let isQuitting = false;
  app.on('before-quit', () => {
    isQuitting = true;
  });
  return {
    isQuitting: () => isQuitting,
    abandonQuit() {
      isQuitting = false;
    },
    continueQuit: () => app.quit(),
  };
}
