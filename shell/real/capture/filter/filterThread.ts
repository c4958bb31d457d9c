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
  /** What clients of the stand-in display have to bring. */
  key: Uint8Array;
}

export type FilterRequest =
  /** Answered with the number of the stand-in display. */
  | { kind: 'open' }
  | { kind: 'view'; view: CaptureView | null }
  | { kind: 'leaveOut'; windows: number[] }
  | { kind: 'close' };

export type FilterAnswer = { value: unknown } | { problem: string };

const { realDisplay, key } = workerData as FilterThreadData;
const filter = startDisplayFilter(realDisplay, Buffer.from(key));
// The next request awaits the filter too, and reports the failure.
filter.catch(() => {});

async function carryOut(request: FilterRequest): Promise<unknown> {
  const { number, setView, leaveOut, close } = await filter;
  if (request.kind === 'open') return number;
  if (request.kind === 'view') return setView(request.view);
  return request.kind === 'leaveOut' ? leaveOut(request.windows) : close();
}

answerInTurn(parentPort!, (request: FilterRequest) =>
  carryOut(request).then(
    (value): FilterAnswer => ({ value }),
    (error): FilterAnswer => ({ problem: String(error) }),
  ),
);
