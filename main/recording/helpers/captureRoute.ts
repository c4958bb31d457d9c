import { basename } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { errorMessage } from '../../../bridge/errorMessage';
import { toEpochMs } from '../../../bridge/monotonicTime';
import type { IpcResult } from '../../../bridge/records/ipcResult';
import type {
  CaptureSource,
  NativeRecordingOptions,
  NativeRecordingResumeResult,
  NativeRecordingStartResult,
  NativeRecordingStopOptions,
  RecordingInterruption,
  StoredRecordingResult,
} from '../../../bridge/records/recording';
import type { Rect, ShellWindow, Unsubscribe } from '../../../shell';
import { onPageGone } from '../../ground/pageBelongings';
import { withoutExtension } from '../../ground/recordingFiles';
import type { CaptureSystem } from './capturePlan';
import { failure } from './failures';
import { waitForText } from './helperProcess';
import { type Capture, createCaptureSaving, type SavingSurroundings } from './saveCapture';
import { type Start, type StartingSurroundings, startCapture } from './startCapture';

const answerMs = 5000;
/** The program's end doesn't wait much longer. */
const closeMs = 4000;

/** A capture helper's recordings, one at a time, from the start to the file. */
export interface CaptureRoute {
  start(
    by: ShellWindow,
    source: CaptureSource,
    options: NativeRecordingOptions,
    /** Of a window, once they are known. */
    windowBounds: Promise<Rect | null>,
  ): Promise<NativeRecordingStartResult>;
  pause(): Promise<IpcResult>;
  resume(): Promise<NativeRecordingResumeResult>;
  /** Also saves what a helper has left that ended by itself. */
  stop(
    by: ShellWindow | null,
    options?: NativeRecordingStopOptions,
  ): Promise<StoredRecordingResult>;
  /** Tries once more to save the last recording; fails when it is saved already. */
  recover(by: ShellWindow | null): Promise<StoredRecordingResult>;
  /** Once nothing is being saved. */
  settled(): Promise<void>;
  /** Saves what is running, if that is possible at once. */
  close(): Promise<void>;
}

type State =
  | { name: 'idle' }
  | Start
  | { name: 'recording'; capture: Capture; stopWatching: Unsubscribe }
  /** Its recording waits to be saved, or to be discarded with its page. */
  | { name: 'ended'; capture: Capture; stopWatching: Unsubscribe }
  | { name: 'stopping'; isDone: Promise<unknown> };

/** What the route needs of the rest of the program. */
interface RouteSurroundings extends SavingSurroundings, StartingSurroundings {
  onStarted(videoPath: string): void;
  /** Nothing is being recorded any more. */
  onEnded(): void;
  /** A helper has ended by itself. */
  onInterrupted(reason: RecordingInterruption['reason']): void;
}

export function createCaptureRoute(
  system: CaptureSystem,
  surroundings: RouteSurroundings,
): CaptureRoute {
  const { texts, answersCommands, explainRefusal } = system;
  const { note, save, discard } = createCaptureSaving(system, surroundings);
  let state: State = { name: 'idle' };
  let lastCommand: Promise<unknown> = Promise.resolve();
  let unsaved: Capture | null = null;

  async function refuse(
    error: unknown,
    { capture, givingUp }: Start,
  ): Promise<NativeRecordingStartResult> {
    console.error(`${texts.failedToStart}:`, error);
    if (givingUp.signal.aborted) return failure(texts.failedToStart, error);
    const explanation = await explainRefusal?.(errorMessage(error));
    if (explanation) return { ...failure(explanation), userNotified: true };
    if (capture) await note('start', capture, error);
    return failure(texts.failedToStart, error);
  }

  /** Ends what only needs its time to end. False when a recording runs, which is for others to end. */
  async function makeRoom(): Promise<boolean> {
    while (state.name !== 'idle') {
      if (state.name === 'recording') return false;
      if (state.name === 'starting') state.givingUp.abort();
      if (state.name === 'ended') await stop(null);
      else await state.isDone;
    }
    return true;
  }

  async function succeed(
    capture: Capture,
    by: ShellWindow,
    { capturesMicrophone }: NativeRecordingOptions,
  ): Promise<NativeRecordingStartResult> {
    record(capture, by);
    await note('start', capture);
    return {
      success: true,
      startedAt: toEpochMs(capture.startedAt),
      name: withoutExtension(basename(capture.plan.video.path)),
      microphoneFallbackRequired: capturesMicrophone && !capture.hasMicrophone,
    };
  }

  function record(capture: Capture, owner: ShellWindow) {
    const recording: State = { name: 'recording', capture, stopWatching() {} };
    state = recording;
    // Its take is saved although nobody is left to stop it.
    recording.stopWatching = onPageGone(owner, () => void stop(null));
    surroundings.onStarted(capture.plan.video.path);
    void capture.helper.ended.then(() => {
      if (state !== recording) return;
      state = { ...recording, name: 'ended' };
      surroundings.onEnded();
      const isWindowGone = capture.helper.output.includes('WINDOW_UNAVAILABLE');
      surroundings.onInterrupted(isWindowGone ? 'window-unavailable' : 'capture-stopped');
    });
  }

  async function tell(command: 'pause' | 'resume'): Promise<NativeRecordingResumeResult> {
    if (state.name !== 'recording') return failure(texts.notActive);
    const { capture } = state;
    const isPause = command === 'pause';
    const succeed = () => ({ success: true as const, startedAt: toEpochMs(capture.startedAt) });
    if (capture.isPaused === isPause) return succeed();
    const text = isPause ? 'Recording paused' : 'Recording resumed';
    // Listened to before the command is sent, because the helper may answer at once.
    const answer =
      answersCommands &&
      waitForText(capture.helper, {
        text,
        limitMs: answerMs,
        timedOut: `Timed out waiting for ScreenCaptureKit helper: ${text}`,
        exited: (code) =>
          `Native capture helper exited before ${text.toLowerCase()} (code ${code})`,
      });
    capture.helper.tell(command);
    try {
      await answer;
      capture.isPaused = isPause;
      if (isPause) capture.pausedAt = performance.now();
      else capture.startedAt += performance.now() - capture.pausedAt;
      capture.hasBegun ||= !isPause;
      return succeed();
    } catch (error) {
      return failure(isPause ? texts.failedToPause : texts.failedToResume, error);
    }
  }

  /** The user may press the next button before the helper has answered. */
  function tellInOrder(command: 'pause' | 'resume'): Promise<NativeRecordingResumeResult> {
    const answer = lastCommand.then(() => tell(command));
    lastCommand = answer;
    return answer;
  }

  async function stop(
    by: ShellWindow | null,
    options?: NativeRecordingStopOptions,
  ): Promise<StoredRecordingResult> {
    if (state.name !== 'recording' && state.name !== 'ended') return failure(texts.notActive);
    const { capture, stopWatching } = state;
    capture.helper.tell('stop');
    surroundings.onEnded();
    if (options?.discard === 'later') {
      capture.isThrownAway = true;
      state = { ...state, name: 'ended' };
      return { success: true, path: capture.plan.video.path };
    }
    stopWatching();
    const isForgotten = capture.isThrownAway && by === null;
    const isWanted = capture.hasBegun && !options?.discard && !isForgotten;
    const saving = isWanted ? save(capture, by) : discard(capture);
    state = { name: 'stopping', isDone: saving };
    const stored = await saving;
    state = { name: 'idle' };
    if (!stored.success && isWanted) unsaved = capture;
    return stored;
  }

  async function settled() {
    if (state.name === 'stopping') await state.isDone;
  }

  return {
    async start(by, source, options, windowBounds) {
      const givingUp = new AbortController();
      const stopWatching = onPageGone(by, () => givingUp.abort());
      try {
        if (!(await makeRoom())) return failure(texts.alreadyActive);
        unsaved = null;
        const isDone = Promise.resolve();
        const starting: Start = { name: 'starting', capture: null, givingUp, isDone };
        state = starting;
        const request = { source, options, windowBounds };
        const capturing = startCapture(starting, request, system, surroundings);
        starting.isDone = capturing.catch(() => {});
        await starting.isDone;
        return await capturing.then(
          (capture) => succeed(capture, by, options),
          (error) => {
            state = { name: 'idle' };
            return refuse(error, starting);
          },
        );
      } finally {
        stopWatching();
      }
    },
    pause: () => tellInOrder('pause'),
    resume: () => tellInOrder('resume'),
    stop,
    async recover(by) {
      if (state.name === 'ended') return stop(by);
      const capture = unsaved;
      unsaved = null;
      return capture ? save(capture, by) : failure(texts.nothingLeft);
    },
    settled,
    async close() {
      const helper = 'capture' in state ? state.capture?.helper : undefined;
      const ending = state.name === 'recording' ? stop(null) : makeRoom();
      await Promise.race([ending, sleep(closeMs, undefined, { ref: false })]);
      // Without a window to stop it, the helper must not go on recording.
      helper?.kill();
    },
  };
}
