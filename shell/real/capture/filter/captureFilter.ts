import { Worker } from 'node:worker_threads';
import type { Environment } from '../../../index';
import { isWayland } from '../../isWayland';
import type { CaptureView } from './captureView';
import type { FilterRequest, FilterThreadData } from './filterThread';
import { chooseStandInDisplay } from './standInDisplay';

/** Decides what the browser's capture code gets to see, and how the browser is started for that. */
export interface CaptureFilter {
  /** False where the browser captures by its own means, always with the pointer. */
  isActive: boolean;
  browserEnv: Environment;
  browserSwitches: string[];
  /** What is captured by calls that are made from now on; null stands for nothing. */
  setView(view: CaptureView | null): Promise<void>;
  /** Leaves windows, given by their X ids, out of all pictures of a screen. */
  leaveOut(windows: number[]): void;
  close(): Promise<void>;
}

/** Captures without a dialog, and without a strip over the screen that says so. */
const withoutQuestions = '--use-fake-ui-for-media-stream';

const noFilter: CaptureFilter = {
  isActive: false,
  browserEnv: {},
  // The browser then asks which screen only when there are several.
  browserSwitches: ['--auto-select-screen-capture-source=1'],
  setView: async () => {},
  leaveOut() {},
  close: async () => {},
};

/** The thread's requests are answered in turn. */
function startThread(workerData: FilterThreadData) {
  const thread = new Worker(new URL('./filterThread.js', import.meta.url), { workerData });
  thread.unref();
  const answers: ((problem: string | null) => void)[] = [];
  let failure: string | null = null;
  const answer = (problem: string | null) => answers.shift()?.(problem);
  thread.on('message', answer);
  thread.on('error', (error) => {
    failure = String(error);
    while (answers.length > 0) answer(failure);
  });
  return {
    async ask(request: FilterRequest): Promise<void> {
      const problem =
        failure ??
        (await new Promise<string | null>((resolve) => {
          answers.push(resolve);
          thread.postMessage(request);
        }));
      if (problem) throw new Error(`The screen can't be captured: ${problem}`);
    },
    terminate: () => thread.terminate(),
  };
}

export function createCaptureFilter(env: Environment): CaptureFilter {
  const realDisplay = env.DISPLAY;
  // The desktop asks, so the browser need not.
  if (isWayland(env)) return { ...noFilter, browserSwitches: [withoutQuestions] };
  const standIn = realDisplay ? chooseStandInDisplay() : null;
  if (!realDisplay || !standIn) return noFilter;
  /** Until the first capture nobody looks at the stand-in display. */
  let thread: ReturnType<typeof startThread> | null = null;
  let leftOut: number[] = [];
  const tellLeftOut = () => thread?.ask({ kind: 'leaveOut', windows: leftOut }).catch(() => {});

  return {
    isActive: true,
    // Its windows go to the real display, which is named in a switch.
    browserEnv: { DISPLAY: standIn },
    browserSwitches: [
      `--display=${realDisplay}`,
      // The filter decides what is captured. Until something is chosen, that is nothing.
      withoutQuestions,
    ],
    async setView(view) {
      if (!thread) {
        thread = startThread({ realDisplay, standIn });
        void tellLeftOut();
      }
      await thread.ask({ kind: 'view', view });
    },
    leaveOut(windows) {
      leftOut = windows;
      void tellLeftOut();
    },
    async close() {
      await thread?.ask({ kind: 'close' }).catch(() => {});
      await thread?.terminate();
    },
  };
}
