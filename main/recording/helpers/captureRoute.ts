import { basename } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { toEpochMs } from '../../../bridge/monotonicTime';
import type { IpcResult } from '../../../bridge/records/ipcResult';
import type {
  CaptureSource,
  NativeRecordingOptions,
  NativeRecordingResumeResult,
  NativeRecordingStartResult,
  RecordingInterruption,
  StoredRecordingResult,
} from '../../../bridge/records/recording';
import type { Rect, ShellWindow, Unsubscribe } from '../../../shell';
import { withoutExtension } from '../../ground/recordingFiles';
import { removeFiles } from './captureFiles';
import type { CaptureSystem } from './capturePlan';
import { describeError, failure } from './failures';
import { type StartHelper, waitForEnd, waitForText } from './helperProcess';
import { type Capture, createCaptureSaving, type SavingSurroundings } from './saveCapture';

const startMs = 12_000;
const answerMs = 5000;
/** The program's end doesn't wait much longer. */
const closeMs = 4000;

const withoutMicrophone = [
  'MICROPHONE_CAPTURE_UNAVAILABLE',
  'WARNING: Failed to initialize WASAPI mic capture',
];

/** A capture helper's recordings, one at a time, from the start to the file. */
export interface CaptureRoute {
  start(
    by: ShellWindow,
    source: CaptureSource,
    options: NativeRecordingOptions,
    windowBounds: Rect | null,
  ): Promise<NativeRecordingStartResult>;
  pause(): Promise<IpcResult>;
  resume(): Promise<NativeRecordingResumeResult>;
  /** Also saves what a helper has left that ended by itself. */
  stop(by: ShellWindow | null, options?: { discard: boolean }): Promise<StoredRecordingResult>;
  /** Tries once more to save the last recording; fails when it is saved already. */
  recover(by: ShellWindow | null): Promise<StoredRecordingResult>;
  /** Once nothing is being saved. */
  settled(): Promise<void>;
  /** Saves what is running, if that is possible at once. */
  close(): Promise<void>;
}

type State =
  | { name: 'idle' }
  | { name: 'starting'; capture: Capture | null }
  | { name: 'recording'; capture: Capture; stopWatching: Unsubscribe }
  /** By itself: its recording waits to be saved. */
  | { name: 'ended'; capture: Capture; stopWatching: Unsubscribe }
  | { name: 'stopping'; isDone: Promise<unknown> };

/** What the route needs of the rest of the program. */
export interface RouteSurroundings extends SavingSurroundings {
  startHelper: StartHelper;
  resolveFolder(): Promise<string>;
  onStarted(videoPath: string): void;
  /** Nothing more is recorded from now on. */
  onEnded(): void;
  /** A helper has ended although nobody has asked it to. */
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

  async function startCapture(
    starting: State & { name: 'starting' },
    source: CaptureSource,
    options: NativeRecordingOptions,
    windowBounds: Rect | null,
  ): Promise<Capture> {
    const expectCurrent = () => {
      if (state !== starting) throw new Error('Another recording has been started');
    };
    const folder = await surroundings.resolveFolder();
    const plan = await system.plan({
      source,
      options,
      startedAt: Date.now(),
      folder,
      windowBounds,
    });
    expectCurrent();
    const helper = surroundings.startHelper(plan.program, [JSON.stringify(plan.config)], {
      folder,
    });
    const capture = {
      helper,
      plan,
      source,
      hasMicrophone: plan.microphone !== null,
      isPaused: false,
      startedAt: 0,
      pausedAt: 0,
    };
    starting.capture = capture;
    await waitForText(helper, {
      text: 'Recording started',
      limitMs: startMs,
      timedOut: texts.startTimedOut,
      exited: (code) => helper.output.trim() || `${texts.endedEarly} (code ${code})`,
    });
    capture.startedAt = performance.now();
    expectCurrent();
    capture.hasMicrophone &&= !withoutMicrophone.some((text) => helper.output.includes(text));
    return capture;
  }

  async function refuse(
    error: unknown,
    capture: Capture | null,
  ): Promise<NativeRecordingStartResult> {
    console.error(`${texts.failedToStart}:`, error);
    if (capture) {
      await waitForEnd(capture.helper, 0);
      await removeFiles(capture.plan).catch(() => {});
    }
    const explanation = await explainRefusal?.(describeError(error));
    if (explanation) return { ...failure(explanation), userNotified: true };
    if (capture) await note('start', capture, error);
    return failure(texts.failedToStart, error);
  }

  /** Whoever has started a recording may go away before it is saved. */
  function watch(owner: ShellWindow): Unsubscribe {
    const save = () => void stop(null);
    const endings = [
      owner.on('closed', save),
      owner.page.on('crashed', save),
      owner.page.on('navigated', save),
    ];
    return () => {
      for (const end of endings) end();
    };
  }

  async function tell(command: 'pause' | 'resume'): Promise<NativeRecordingResumeResult> {
    if (state.name !== 'recording') return failure(texts.notActive);
    const { capture } = state;
    const isPause = command === 'pause';
    const succeed = () => ({ success: true as const, startedAt: toEpochMs(capture.startedAt) });
    if (capture.isPaused === isPause) return succeed();
    const text = isPause ? 'Recording paused' : 'Recording resumed';
    // Before it is told: it may answer at once.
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
      return succeed();
    } catch (error) {
      return failure(isPause ? texts.failedToPause : texts.failedToResume, error);
    }
  }

  /** A quick user presses the next button before the helper has answered. */
  function tellInOrder(command: 'pause' | 'resume'): Promise<NativeRecordingResumeResult> {
    const answer = lastCommand.then(() => tell(command));
    lastCommand = answer;
    return answer;
  }

  async function stop(by: ShellWindow | null, options?: { discard: boolean }) {
    if (state.name !== 'recording' && state.name !== 'ended') return failure(texts.notActive);
    const { capture, stopWatching } = state;
    stopWatching();
    capture.helper.tell('stop');
    surroundings.onEnded();
    const saving = options?.discard ? discard(capture) : save(capture, by);
    state = { name: 'stopping', isDone: saving };
    const stored = await saving;
    state = { name: 'idle' };
    if (!stored.success && !options?.discard) unsaved = capture;
    return stored;
  }

  async function settled() {
    if (state.name === 'stopping') await state.isDone;
  }

  return {
    async start(by, source, options, windowBounds) {
      if (state.name === 'recording' || state.name === 'stopping')
        return failure(texts.alreadyActive);
      // An earlier start that has come to nothing.
      if (state.name === 'starting') state.capture?.helper.kill();
      if (state.name === 'ended') await stop(null);
      unsaved = null;
      const starting: State = { name: 'starting', capture: null };
      state = starting;
      try {
        const capture = await startCapture(starting, source, options, windowBounds);
        const recording: State = { name: 'recording', capture, stopWatching: watch(by) };
        state = recording;
        surroundings.onStarted(capture.plan.video.path);
        void capture.helper.ended.then(() => {
          if (state !== recording) return;
          state = { ...recording, name: 'ended' };
          surroundings.onEnded();
          const isWindowGone = capture.helper.output.includes('WINDOW_UNAVAILABLE');
          surroundings.onInterrupted(isWindowGone ? 'window-unavailable' : 'capture-stopped');
        });
        await note('start', capture);
        return {
          success: true,
          startedAt: toEpochMs(capture.startedAt),
          name: withoutExtension(basename(capture.plan.video.path)),
          microphoneFallbackRequired: options.capturesMicrophone && !capture.hasMicrophone,
        };
      } catch (error) {
        if (state === starting) state = { name: 'idle' };
        return refuse(error, starting.capture);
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
      if (state.name === 'starting') helper?.kill();
      await Promise.race([stop(null).then(settled), sleep(closeMs, undefined, { ref: false })]);
      // It must not go on when nobody is left to stop it.
      helper?.kill();
    },
  };
}
