import { parentPort, workerData } from 'node:worker_threads';
import { answerInTurn } from './answerInTurn';
import type { CaptureView } from './captureView';
import { startDisplayFilter } from './displayFilter';

/**
 * The filter has a thread of its own: every captured frame waits for its answers, so one blocking
 * call in the main thread would stop the picture.
 */
export interface FilterThreadData {
  realDisplay: string;
  standIn: string;
}

export type FilterRequest =
  | { kind: 'view'; view: CaptureView | null }
  | { kind: 'leaveOut'; windows: number[] }
  | { kind: 'close' };

const { realDisplay, standIn } = workerData as FilterThreadData;
const filter = startDisplayFilter(realDisplay, standIn);
// The next request awaits the filter too, and reports the failure.
filter.catch(() => {});

/** Answers what went wrong, or null. */
async function carryOut(request: FilterRequest): Promise<string | null> {
  try {
    const { setView, leaveOut, close } = await filter;
    if (request.kind === 'view') await setView(request.view);
    else if (request.kind === 'leaveOut') leaveOut(request.windows);
    else await close();
    return null;
  } catch (error) {
    return String(error);
  }
}

answerInTurn(parentPort!, carryOut);
