import type { IpcResult } from '../../../bridge/records/ipcResult';
import type {
  CaptureSource,
  NativeCaptureDiagnostics,
  NativeRecordingOptions,
  NativeRecordingStartResult,
  RecordingInterruption,
  StoredRecordingResult,
} from '../../../bridge/records/recording';
import type { Rect, ShellWindow, Unsubscribe } from '../../../shell';
import { collectFiles, fileSize, removeFile, removeFiles } from './captureFiles';
import type { CapturePlan, CaptureSystem } from './capturePlan';
import { describeError, failure } from './failures';
import { type HelperProcess, type StartHelper, waitForEnd, waitForText } from './helperProcess';

const startMs = 12_000;
const answerMs = 5000;
const stopMs = 45_000;
/** Nobody wants what it still has to write. */
const discardMs = 5000;

const withoutMicrophone = [
  'MICROPHONE_CAPTURE_UNAVAILABLE',
  'WARNING: Failed to initialize WASAPI mic capture',
];

/** What the route needs of the rest of the program. */
export interface RouteSurroundings {
  startHelper: StartHelper;
  resolveFolder(): Promise<string>;
  onStarted(videoPath: string): void;
  /** Nothing more is recorded from now on. */
  onEnded(): void;
  /**
   * Throws with the reason when the video can't be played. Without a window, nobody is there to be
   * shown it.
   */
  finalize(videoPath: string, by: ShellWindow | null): Promise<StoredRecordingResult>;
  onDiscarded(videoPath: string): Promise<void>;
  setDiagnostics(record: Omit<NativeCaptureDiagnostics, 'timestamp'>): void;
  /** A helper has ended although nobody has asked it to. */
  onInterrupted(reason: RecordingInterruption['reason']): void;
  /** Keeps a sound that nobody needs, to look into a complaint. */
  keepsAllSound: boolean;
}

/** A capture helper's recordings, one at a time, from the start to the file. */
export interface CaptureRoute {
  start(
    by: ShellWindow,
    source: CaptureSource,
    options: NativeRecordingOptions,
    windowBounds: Rect | null,
  ): Promise<NativeRecordingStartResult>;
  pause(): Promise<IpcResult>;
  resume(): Promise<IpcResult>;
  /** Also saves what a helper has left that ended by itself. */
  stop(by: ShellWindow | null, options?: { discard: boolean }): Promise<StoredRecordingResult>;
  /** Tries once more to save the last recording; fails when it is saved already. */
  recover(by: ShellWindow | null): Promise<StoredRecordingResult>;
  /** Once nothing is being saved. */
  settled(): Promise<void>;
  /** Saves what is running. */
  close(): Promise<void>;
}

interface Capture {
  helper: HelperProcess;
  plan: CapturePlan;
  source: CaptureSource;
  /** The helper records the microphone, as it was asked to. */
  hasMicrophone: boolean;
  isPaused: boolean;
}

type State =
  | { name: 'idle' }
  | { name: 'starting'; capture: Capture | null }
  | { name: 'recording'; capture: Capture; stopWatching: Unsubscribe }
  /** By itself: its recording waits to be saved. */
  | { name: 'ended'; capture: Capture; stopWatching: Unsubscribe }
  | { name: 'stopping'; isDone: Promise<unknown> };

const reportedPath = ({ output }: HelperProcess) =>
  output.match(/Recording stopped\. Output path: (.*)/)?.[1]?.trim() || null;

export function createCaptureRoute(
  { backend, texts, answersCommands, plan: makePlan, explainRefusal }: CaptureSystem,
  { startHelper, resolveFolder, finalize, ...surroundings }: RouteSurroundings,
): CaptureRoute {
  let state: State = { name: 'idle' };
  let lastCommand: Promise<unknown> = Promise.resolve();
  let unsaved: Capture | null = null;

  async function note(
    phase: NativeCaptureDiagnostics['phase'],
    { plan, source, helper, hasMicrophone }: Capture,
    error?: unknown,
  ) {
    const processOutput = helper.output.trim();
    surroundings.setDiagnostics({
      backend,
      phase,
      sourceId: source.id,
      sourceType: source.sourceType ?? 'unknown',
      ...plan.details,
      helperPath: plan.program,
      outputPath: plan.video.path,
      systemAudioPath: plan.systemAudio?.path ?? null,
      microphonePath: hasMicrophone ? (plan.microphone?.path ?? null) : null,
      ...(processOutput && { processOutput }),
      fileSizeBytes: await fileSize(plan.video.path),
      ...(error !== undefined && { error: describeError(error) }),
    });
  }

  async function startCapture(
    starting: State & { name: 'starting' },
    source: CaptureSource,
    options: NativeRecordingOptions,
    windowBounds: Rect | null,
  ): Promise<Capture> {
    const expectCurrent = () => {
      if (state !== starting) throw new Error('Another recording has been started');
    };
    const folder = await resolveFolder();
    const plan = await makePlan({ source, options, startedAt: Date.now(), folder, windowBounds });
    expectCurrent();
    const helper = startHelper(plan.program, [JSON.stringify(plan.config)], { folder });
    const capture = {
      helper,
      plan,
      source,
      hasMicrophone: plan.microphone !== null,
      isPaused: false,
    };
    starting.capture = capture;
    await waitForText(helper, {
      text: 'Recording started',
      limitMs: startMs,
      timedOut: texts.startTimedOut,
      exited: (code) => helper.output.trim() || `${texts.endedEarly} (code ${code})`,
    });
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

  async function tell(command: 'pause' | 'resume'): Promise<IpcResult> {
    if (state.name !== 'recording') return failure(texts.notActive);
    const { capture } = state;
    const isPause = command === 'pause';
    if (capture.isPaused === isPause) return { success: true };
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
      return { success: true };
    } catch (error) {
      return failure(isPause ? texts.failedToPause : texts.failedToResume, error);
    }
  }

  /** A quick user presses the next button before the helper has answered. */
  function tellInOrder(command: 'pause' | 'resume'): Promise<IpcResult> {
    const answer = lastCommand.then(() => tell(command));
    lastCommand = answer;
    return answer;
  }

  async function discard({ helper, plan }: Capture): Promise<StoredRecordingResult> {
    await waitForEnd(helper, discardMs);
    await removeFiles(plan, reportedPath(helper));
    await surroundings.onDiscarded(plan.video.path);
    return { success: true, path: plan.video.path };
  }

  /** Why the recording may be incomplete; null when the helper has nothing to complain about. */
  async function waitForHelper({ helper }: Capture): Promise<Error | null> {
    const end = await waitForEnd(helper, stopMs);
    if (!end) return new Error(texts.stopTimedOut);
    if (end.code === 0 || reportedPath(helper)) return null;
    return new Error(helper.output.trim() || `${texts.ended} with code ${end.code ?? 'unknown'}`);
  }

  async function save(capture: Capture, by: ShellWindow | null): Promise<StoredRecordingResult> {
    const complaint = await waitForHelper(capture);
    const { helper, plan, hasMicrophone } = capture;
    const reported = reportedPath(helper);
    try {
      if (plan.microphone && !hasMicrophone && !surroundings.keepsAllSound) {
        await removeFile(plan.microphone, plan, reported);
      }
      await collectFiles(hasMicrophone ? plan : { ...plan, microphone: null }, reported);
      // Whatever the helper says: what plays is kept.
      const stored = await finalize(plan.video.path, by);
      await note('stop', capture, complaint ?? undefined);
      return stored;
    } catch (error) {
      console.error(`${texts.failedToStop}:`, complaint, error);
      unsaved = capture;
      await note('stop', capture, complaint ?? error);
      return failure(texts.failedToStop, complaint ?? error);
    }
  }

  async function stop(by: ShellWindow | null, options?: { discard: boolean }) {
    if (state.name !== 'recording' && state.name !== 'ended') return failure(texts.notActive);
    const { capture, stopWatching } = state;
    stopWatching();
    capture.helper.tell('stop');
    surroundings.onEnded();
    const saving = options?.discard ? discard(capture) : save(capture, by);
    state = { name: 'stopping', isDone: saving.catch(() => {}) };
    try {
      return await saving;
    } finally {
      state = { name: 'idle' };
    }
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
      return capture ? save(capture, by) : failure('No recoverable recording was found.');
    },
    settled,
    async close() {
      if (state.name === 'starting') state.capture?.helper.kill();
      await stop(null);
      await settled();
    },
  };
}
