import { Worker } from 'node:worker_threads';
import type { Environment } from '../../index';
import type { CaptureView } from './captureView';
import type { FilterRequest, FilterThreadData } from './filterThread';
import { chooseStandInDisplay } from './standInDisplay';

/** Decides what the browser's capture code gets to see, and how the browser is started for that. */
export interface CaptureFilter {
  /** False where the browser captures what its own means give, the pointer included. */
  isActive: boolean;
  browserEnv: Environment;
  browserSwitches: string[];
  /** What is captured by calls that are made from now on; null stands for nothing. */
  setView(view: CaptureView | null): Promise<void>;
  close(): Promise<void>;
}

/** Under Wayland the system itself asks what may be captured. */
function isWayland(env: Environment): boolean {
  return env.XDG_SESSION_TYPE === 'wayland' || Boolean(env.WAYLAND_DISPLAY);
}

const noFilter: CaptureFilter = {
  isActive: false,
  browserEnv: {},
  // Asks which one only when there are several.
  browserSwitches: ['--auto-select-screen-capture-source=1'],
  setView: async () => {},
  close: async () => {},
};

export function startCaptureFilter(env: Environment): CaptureFilter {
  const standIn = env.DISPLAY && !isWayland(env) ? chooseStandInDisplay() : null;
  if (!standIn) return noFilter;

  const thread = new Worker(new URL('./filterThread.js', import.meta.url), {
    workerData: { realDisplay: env.DISPLAY!, standIn } satisfies FilterThreadData,
  });
  thread.unref();
  const answers: ((problem: string | null) => void)[] = [];
  let failure: string | null = null;
  const answer = (problem: string | null) => answers.shift()?.(problem);
  thread.on('message', answer);
  thread.on('error', (error) => {
    failure = String(error);
    while (answers.length > 0) answer(failure);
  });

  async function ask(request: FilterRequest): Promise<void> {
    const problem =
      failure ??
      (await new Promise<string | null>((resolve) => {
        answers.push(resolve);
        thread.postMessage(request);
      }));
    if (problem) throw new Error(`The screen can't be captured: ${problem}`);
  }

  return {
    isActive: true,
    // Its windows go to the real display, which is named in a switch.
    browserEnv: { DISPLAY: standIn },
    browserSwitches: [
      `--display=${env.DISPLAY}`,
      // Captures without a dialog and without a strip over the screen that says so; what is
      // captured is decided here, and nothing can be when nothing was chosen.
      '--use-fake-ui-for-media-stream',
    ],
    setView: (view) => ask({ kind: 'view', view }),
    async close() {
      await ask({ kind: 'close' }).catch(() => {});
      await thread.terminate();
    },
  };
}
