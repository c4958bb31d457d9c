import { createStore, type StoreApi } from 'zustand/vanilla';
import { toEpochMs, toMonotonicMs } from '../../../bridge/monotonicTime';
import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';
import type {
  BrowserMicrophoneProfile,
  RecordingPreferences,
} from '../../../bridge/records/settings';
import { say } from '../../locales/say';
import { chooseCaptureRoute } from './chooseCaptureRoute';
import { chooseRecordingSource } from './chooseRecordingSource';
import { describeStorageFailure } from './describeStorageFailure';
import { errorToText } from './errorToText';
import { findRecordingsFolder } from './findRecordingsFolder';
import { announceRecording, handOverRecording, takeLiveTranscript } from './handOverRecording';
import { AlreadyToldError } from './helperFailures';
import { isRefusal } from './isRefusal';
import { keepReady } from './keepReady';
import { microphoneConstraints } from './microphoneConstraints';
import { openHelperRecorder } from './openHelperRecorder';
import type { openScreenRecorder, ScreenRecorder } from './openScreenRecorder';
import type { openWebcamRecorder, WebcamRecorder } from './openWebcamRecorder';
import { preparePermissions } from './preparePermissions';
import { RecordingClock } from './RecordingClock';

interface RunningRecording {
  screen: ScreenRecorder;
  webcam: WebcamRecorder | null;
  /** When its first picture came, by `performance.now()`; null until then. */
  startedAt: number | null;
}

export type RecordingPhase =
  | { name: 'idle' }
  | {
      name: 'starting';
      isCountingDown: boolean;
      /** The screen and the sound wait to be recorded: to choose others now would change nothing. */
      isCaptureOpen: boolean;
      /** Of the desktop, what to record; there as long as it is open. */
      question?: AbortController;
    }
  | { name: 'recording'; recording: RunningRecording; isPaused: boolean }
  | { name: 'finalizing' };

export interface RecordingState {
  phase: RecordingPhase;
  /** From a stop until the launch bar is shown again. */
  webcamPreviewSuspended: boolean;
  choices: RecordingPreferences;
  /** Seconds. */
  countdownDelay: number;
}

/** What the controller needs of the machine and the user. */
export interface RecordingTools {
  openScreenRecorder: typeof openScreenRecorder;
  openWebcamRecorder: typeof openWebcamRecorder;
  /** Settles once the user has read it. */
  showMessage(text: string): Promise<void>;
  /** Answers whether he wants what `offer` says. */
  ask(text: string, offer: string): Promise<boolean>;
  showNotice(text: string): void;
  /** Stays until the answered function is called. */
  showLastingNotice(text: string): () => void;
  showFailure(text: string, detail?: string): void;
}

const ignore = () => {};

/** Usually the first picture comes at once. A window that is minimised has none. */
const firstPictureMs = 500;
const patienceMs = 3000;
/** How long a desktop may take to close the countdown's window. */
const countdownFadesMs = 500;

export type RecordingController = ReturnType<typeof createRecordingController>;

/** From the record button to the editor that opens on the recording. */
export function createRecordingController(tools: RecordingTools) {
  const store: StoreApi<RecordingState> = createStore(() => ({
    phase: { name: 'idle' },
    webcamPreviewSuspended: false,
    choices: { microphoneEnabled: false, systemAudioEnabled: false, webcamEnabled: false },
    countdownDelay: 3,
  }));
  const { getState, setState } = store;
  const setPhase = (phase: RecordingPhase) => setState({ phase });
  const clock = new RecordingClock();
  let microphoneProfile: BrowserMicrophoneProfile = 'processed';
  /**
   * Grows when a recording is ended or cancelled. A start that finds another number than its own
   * releases what it has opened.
   */
  let recordingAttemptId = 0;
  let hasShownFallback = false;
  /** The capture has ended by itself before the recording had begun. */
  let earlyEnd: { reason: string | undefined } | null = null;
  /** Hears what the user changes until the recording begins. */
  let followChoices = ignore;

  function notifyFallback(text: string) {
    if (!hasShownFallback) tools.showNotice(text);
    hasShownFallback = true;
  }

  async function countDown(seconds: number, isCaptureOpen: boolean): Promise<boolean> {
    setPhase({ name: 'starting', isCountingDown: true, isCaptureOpen });
    const { success, cancelled } = await getBridge().startCountdown(seconds);
    setPhase({ name: 'starting', isCountingDown: false, isCaptureOpen });
    return success && !cancelled;
  }

  const chosenMicrophone = () =>
    microphoneConstraints(getState().choices.microphoneDeviceId, microphoneProfile);

  function handleEnd(reason?: string) {
    if (getState().phase.name === 'starting') earlyEnd = { reason };
    else void stopRecording(reason && describeStorageFailure(reason));
  }

  function openScreen(
    source: CaptureSource,
    showsPointer: boolean,
    signal?: AbortSignal,
  ): Promise<ScreenRecorder> {
    const sound = {
      ...getState().choices,
      microphoneConstraints: chosenMicrophone(),
      async onMicrophoneRefused() {
        // Stored only in this window, so that the next launch bar asks for the microphone again.
        setState({ choices: { ...getState().choices, microphoneEnabled: false } });
        await tools.showMessage(say('launch.permissions.microphoneDenied'));
      },
      onSystemAudioRefused: () =>
        tools.showMessage(say('launch.permissions.systemAudioUnavailable')),
      onSoundLost: () => tools.showNotice(say('launch.recording.soundLost')),
    };
    return tools.openScreenRecorder(source, sound, handleEnd, showsPointer, signal);
  }

  async function openWebcam(): Promise<WebcamRecorder | null> {
    const { choices } = getState();
    return choices.webcamEnabled ? tools.openWebcamRecorder(choices.webcamDeviceId) : null;
  }

  async function openChosen(source: CaptureSource): Promise<ScreenRecorder> {
    const question = new AbortController();
    setPhase({ name: 'starting', isCountingDown: false, isCaptureOpen: true, question });
    const endNotice = tools.showLastingNotice(say('launch.recording.chooseOnDesktop'));
    try {
      return await openScreen(source, true, question.signal);
    } finally {
      endNotice();
      setPhase({ name: 'starting', isCountingDown: false, isCaptureOpen: true });
    }
  }

  /** Null when the helper fails on Windows, where the browser records instead. */
  async function openHelper(source: CaptureSource, platform: NodeJS.Platform) {
    const { choices, countdownDelay } = getState();
    const options = {
      ...tools,
      platform,
      choices,
      microphoneConstraints: chosenMicrophone(),
      isPausedAtFirst: countdownDelay > 0,
    };
    try {
      return await openHelperRecorder(source, options, handleEnd);
    } catch (error) {
      if (platform !== 'win32') throw error;
      console.error('The capture helper could not start:', error);
      notifyFallback(say('launch.helper.windowsFailed'));
      return null;
    }
  }

  /** After a countdown, nothing is missing that was said since its end. */
  async function begin(
    screen: ScreenRecorder,
    webcam: WebcamRecorder | null,
    countdown: { endedAt: number; fadesMs: number } | null,
  ) {
    const name = screen.name ?? `recording-${Date.now()}`;
    webcam?.start(`${name}-webcam`);
    await screen.start(name);
    clock.reset(performance.now());
    const takeFirstPicture = async () => {
      if (countdown?.fadesMs) await new Promise((done) => setTimeout(done, countdown.fadesMs));
      return screen.nextFrameAt(countdown?.endedAt);
    };
    const firstPicture = takeFirstPicture();
    await Promise.race([
      firstPicture,
      new Promise((resolve) => {
        setTimeout(resolve, firstPictureMs);
      }),
    ]);
    const recording: RunningRecording = { screen, webcam, startedAt: null };
    setState({
      phase: { name: 'recording', recording, isPaused: false },
      webcamPreviewSuspended: false,
    });
    void count(recording, firstPicture);
    if (earlyEnd) void stopRecording(earlyEnd.reason);
  }

  /** A video's clock begins with its first picture, and every other clock goes by the video's. */
  async function count(recording: RunningRecording, firstPicture: Promise<number>) {
    const isRunning = () => {
      const { phase } = getState();
      return phase.name === 'recording' && phase.recording === recording;
    };
    const warning = setTimeout(() => {
      if (isRunning()) tools.showNotice(say('launch.recording.noPictureYet'));
    }, patienceMs);
    const startedAt = toMonotonicMs(await firstPicture);
    clearTimeout(warning);
    if (!isRunning()) return;
    clock.reset(startedAt);
    const counted = { ...recording, startedAt };
    setPhase({ name: 'recording', recording: counted, isPaused: false });
    getBridge().setRecordingState(true, toEpochMs(startedAt)).catch(ignore);
    const { screen, webcam } = recording;
    const frame = await webcam?.firstFrame;
    if (!webcam || !frame) return;
    webcam.timeOffsetMs = toMonotonicMs(screen.takenAt?.(frame) ?? frame.arrivedAt) - startedAt;
  }

  async function startRecording(): Promise<void> {
    recordingAttemptId += 1;
    const attempt = recordingAttemptId;
    const isStale = () => attempt !== recordingAttemptId;
    const webcams = keepReady<WebcamRecorder>();
    const screens = keepReady<ScreenRecorder>();
    const acquired: Pick<ScreenRecorder, 'cancel'>[] = [webcams, screens];
    const giveBack = () => {
      for (const recorder of acquired.splice(0)) recorder.cancel();
    };
    let stopFollowing = ignore;
    earlyEnd = null;
    setPhase({ name: 'starting', isCountingDown: false, isCaptureOpen: false });
    try {
      const platform = await getBridge().getPlatform();
      const source = await chooseRecordingSource(platform);
      if (!source) {
        await tools.showMessage(say('launch.permissions.selectSource'));
        return;
      }
      if (!(await findRecordingsFolder(tools))) return;
      if (!(await preparePermissions({}, tools.showMessage))) return;
      const followWebcam = () => {
        const { webcamEnabled, webcamDeviceId } = getState().choices;
        webcams.want(JSON.stringify({ webcamEnabled, webcamDeviceId }), openWebcam);
      };
      followChoices = followWebcam;
      followWebcam();
      const route = await chooseCaptureRoute(platform, source, notifyFallback);
      if (isStale()) return;

      const helper = route === 'helper' ? await openHelper(source, platform) : null;
      const asksUser = platform === 'linux' && (await getBridge().getDesktopAsksForSource());
      // Nobody can answer the desktop while the seconds are counted.
      const fixed = helper ?? (asksUser ? await openChosen(source) : null);
      if (fixed) acquired.push(fixed);
      if (isStale()) return;
      let latestSource = source;
      const followScreen = () => {
        const { webcamEnabled: _on, webcamDeviceId: _camera, ...sound } = getState().choices;
        screens.want(JSON.stringify({ source: latestSource.id, ...sound }), () =>
          // Where its helper fails, Windows can't keep the pointer out of the picture.
          openScreen(latestSource, route === 'helper'),
        );
      };
      if (!fixed) {
        stopFollowing = getBridge().onSelectedSourceChanged((chosen) => {
          latestSource = chosen;
          followScreen();
        });
        followChoices = () => {
          followWebcam();
          followScreen();
        };
        followScreen();
      }
      const { countdownDelay } = getState();
      let countdown: { endedAt: number; fadesMs: number } | null = null;
      if (countdownDelay > 0) {
        if (!(await countDown(countdownDelay, fixed !== null))) return;
        // A desktop that asks shows the countdown's window in its pictures, too.
        countdown = { endedAt: Date.now(), fadesMs: asksUser ? countdownFadesMs : 0 };
        if (earlyEnd && !fixed) {
          // Opened once more, it tells why it has ended.
          earlyEnd = null;
          screens.cancel();
          followScreen();
        }
      }
      const webcam = await webcams.take();
      if (webcam) acquired.push(webcam);
      const screen = fixed ?? (await screens.take())!;
      if (!fixed) acquired.push(screen);
      if (isStale()) return;
      await begin(screen, webcam, countdown);
      acquired.length = 0;
    } catch (error) {
      // The camera is released first, so that it isn't on while the user reads the message.
      giveBack();
      if (error instanceof AlreadyToldError || isRefusal(error)) return;
      const reason = errorToText(error);
      await tools.showMessage(say('launch.permissions.failedToStart', { error: reason }));
    } finally {
      stopFollowing();
      followChoices = ignore;
      giveBack();
      if (getState().phase.name === 'starting') setPhase({ name: 'idle' });
    }
  }

  const leaveFinalizing = () =>
    setState({ phase: { name: 'idle' }, webcamPreviewSuspended: false });

  function showRecordingFailure(text: string, detail?: string) {
    leaveFinalizing();
    tools.showFailure(text, detail);
  }

  async function finalize(recording: RunningRecording, elapsedMs: number, reason?: string) {
    const { screen, webcam } = recording;
    const { showMessage } = tools;
    const bridge = getBridge();
    const webcamTimeOffsetMs = webcam?.timeOffsetMs ?? 0;
    const takingTranscript = takeLiveTranscript();
    const storingWebcam = webcam?.stop(Math.max(0, elapsedMs - webcamTimeOffsetMs)).catch(ignore);
    const stored = await screen.stop(elapsedMs);
    if (stored && !stored.success) {
      const text = stored.message ?? say('launch.recording.notStored');
      showRecordingFailure(text, reason ?? stored.error);
      return;
    }
    if (!stored?.path) {
      showRecordingFailure(
        say('launch.recording.notSaved'),
        reason ?? say('launch.recording.noPicture'),
      );
      return;
    }
    if (reason) await showMessage(say('launch.recording.endedEarly', { reason }));
    if (stored.hasMoved) {
      await showMessage(say('launch.recording.savedElsewhere', { path: stored.path }));
    }
    const hideOverlayCursorByDefault = screen.isPointerInPicture;
    await handOverRecording(stored.path, hideOverlayCursorByDefault);

    const [webcamFile, hasCompanions] = await Promise.all([
      storingWebcam,
      screen.storeCompanions?.(stored.path, elapsedMs),
    ]);
    const webcamPath = webcamFile?.path ?? null;
    if (webcamPath || hasCompanions) {
      await bridge
        .setCurrentRecordingSession({
          videoPath: stored.path,
          webcamPath,
          timeOffsetMs: webcamTimeOffsetMs,
          hideOverlayCursorByDefault,
        })
        .catch(ignore);
    }
    await announceRecording(stored.path, await takingTranscript);
    // The launch bar closes once the editor is seen, and shows until then that it has still to come.
    bridge.hudOverlayClose();
  }

  /** Also when the capture ends by itself; `reason` is what the user has to know of that. */
  async function stopRecording(reason?: string): Promise<void> {
    recordingAttemptId += 1;
    const { phase } = getState();
    if (phase.name === 'starting') phase.question?.abort();
    if (phase.name === 'starting' && phase.isCountingDown) await getBridge().cancelCountdown();
    if (phase.name !== 'recording') return;
    const now = performance.now();
    clock.closePause(now);
    setState({ phase: { name: 'finalizing' }, webcamPreviewSuspended: true });
    if (!phase.recording.screen.isHelper) {
      // The pointer's way ends here, also when the main process hears of it late.
      if (!phase.isPaused) getBridge().pauseCursorCapture(toEpochMs(now)).catch(ignore);
      getBridge().setRecordingState(false).catch(ignore);
    }
    try {
      await finalize(phase.recording, clock.elapsed(now), reason);
    } catch (error) {
      if (error instanceof AlreadyToldError) leaveFinalizing();
      else showRecordingFailure(say('launch.recording.notFinalized'), errorToText(error));
    }
  }

  /** False when the recorder refuses, or when the recording has ended meanwhile. */
  async function changes(phase: RecordingPhase, work: () => void | Promise<void>) {
    try {
      await work();
      return getState().phase === phase;
    } catch (error) {
      tools.showFailure(errorToText(error));
      return false;
    }
  }

  function changeChoices(patch: Partial<RecordingPreferences>) {
    setState({ choices: { ...getState().choices, ...patch } });
    followChoices();
    getBridge().setRecordingPreferences(patch).catch(ignore);
  }

  return {
    store,
    /** Starts when idle, stops when recording, and is ignored in between. */
    toggleRecording() {
      const { phase } = getState();
      const isAsking = phase.name === 'starting' && phase.question;
      if (phase.name === 'idle') void startRecording();
      else if (phase.name === 'recording' || isAsking) void stopRecording();
    },
    async pauseRecording() {
      const { phase } = getState();
      if (phase.name !== 'recording' || phase.isPaused) return;
      if (phase.recording.startedAt === null) return;
      if (!(await changes(phase, phase.recording.screen.pause))) return;
      phase.recording.webcam?.pause();
      const now = performance.now();
      clock.markPause(now);
      setPhase({ ...phase, isPaused: true });
      getBridge().pauseCursorCapture(toEpochMs(now)).catch(ignore);
    },
    async resumeRecording() {
      const { phase } = getState();
      if (phase.name !== 'recording' || !phase.isPaused) return;
      if (!(await changes(phase, phase.recording.screen.resume))) return;
      phase.recording.webcam?.resume();
      const now = performance.now();
      clock.closePause(now);
      setPhase({ ...phase, isPaused: false });
      getBridge().resumeCursorCapture(toEpochMs(now)).catch(ignore);
    },
    /** Ends the recording and keeps nothing of it. */
    cancelRecording() {
      recordingAttemptId += 1;
      const { phase } = getState();
      if (phase.name !== 'recording') return;
      phase.recording.screen.cancel();
      phase.recording.webcam?.cancel();
      // A transcriber that is left behind would go on listening, and its text would go to the next
      // recording.
      void takeLiveTranscript();
      setPhase({ name: 'idle' });
      getBridge().setRecordingState(false).catch(ignore);
    },
    changeChoices,
    setCountdownDelay(countdownDelay: number) {
      setState({ countdownDelay });
      getBridge().setCountdownDelay(countdownDelay).catch(ignore);
    },

    /** Reads what is stored and follows the main process, until the returned function is called. */
    connect() {
      const bridge = getBridge();
      bridge.getRecordingAudioLabConfig().then((config) => {
        microphoneProfile = config.browserMicrophoneProfile;
      }, ignore);
      bridge.getCountdownDelay().then((reply) => {
        if (reply.success) setState({ countdownDelay: reply.delay });
      }, ignore);
      bridge.getRecordingPreferences().then(({ success, ...choices }) => {
        if (success) setState({ choices });
      }, ignore);
      const endings = [
        bridge.onStopRecordingFromTray(() => void stopRecording()),
        bridge.onHudOverlayShown(() => {
          if (getState().phase.name === 'idle') setState({ webcamPreviewSuspended: false });
        }),
      ];
      return () => {
        for (const end of endings) end();
        void stopRecording();
      };
    },
  };
}
