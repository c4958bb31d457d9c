import { createStore, type StoreApi } from 'zustand/vanilla';
import { getBridge } from '../../../bridge/page';
import type { CaptureSource } from '../../../bridge/records/recording';
import type {
  BrowserMicrophoneProfile,
  RecordingPreferences,
} from '../../../bridge/records/settings';
import type { Translate } from '../../locales/i18n';
import { chooseCaptureRoute } from './chooseCaptureRoute';
import { chooseRecordingSource } from './chooseRecordingSource';
import { errorToText } from './errorToText';
import { handOverRecording } from './handOverRecording';
import { microphoneConstraints } from './microphoneConstraints';
import { AlreadyToldError, openHelperRecorder } from './openHelperRecorder';
import type { openScreenRecorder, ScreenRecorder } from './openScreenRecorder';
import type { openWebcamRecorder, WebcamRecorder } from './openWebcamRecorder';
import { preparePermissions } from './preparePermissions';
import { RecordingClock } from './RecordingClock';

interface RunningRecording {
  screen: ScreenRecorder;
  webcam: WebcamRecorder | null;
  startedAt: number;
}

export type RecordingPhase =
  | { name: 'idle' }
  | { name: 'starting'; isCountingDown: boolean }
  | { name: 'recording'; recording: RunningRecording; isPaused: boolean }
  | { name: 'finalizing' };

export interface RecordingState {
  phase: RecordingPhase;
  webcamPreviewSuspended: boolean;
  isMacOS: boolean;
  choices: RecordingPreferences;
  /** Seconds. */
  countdownDelay: number;
}

/** What the controller needs of the machine and the user. */
export interface RecordingTools {
  openScreenRecorder: typeof openScreenRecorder;
  openWebcamRecorder: typeof openWebcamRecorder;
  t: Translate;
  /** Settles once the user has read it. */
  showMessage(text: string): Promise<void>;
  showNotice(text: string): void;
  showFailure(text: string, detail?: string): void;
}

const ignore = () => {};

/** A window that is minimised at this moment shows nothing. */
const firstFrameLimitMs = 500;

/** From the record button to the editor that opens on the recording. */
export function createRecordingController(tools: RecordingTools) {
  const store: StoreApi<RecordingState> = createStore(() => ({
    phase: { name: 'idle' },
    webcamPreviewSuspended: false,
    isMacOS: false,
    choices: { microphoneEnabled: false, systemAudioEnabled: false, webcamEnabled: false },
    countdownDelay: 3,
  }));
  const { getState, setState } = store;
  const setPhase = (phase: RecordingPhase) => setState({ phase });
  const clock = new RecordingClock();
  let microphoneProfile: BrowserMicrophoneProfile = 'processed';
  /** Whoever ends a recording raises it; a start that finds it raised gives back what it has. */
  let recordingAttemptId = 0;
  let hasShownFallback = false;
  /** The capture has ended by itself before the recording had begun. */
  let earlyEnd: { reason: string | undefined } | null = null;

  function notifyFallback(text: string) {
    if (!hasShownFallback) tools.showNotice(text);
    hasShownFallback = true;
  }

  async function countDown(seconds: number): Promise<boolean> {
    setPhase({ name: 'starting', isCountingDown: true });
    const { success, cancelled } = await getBridge().startCountdown(seconds);
    setPhase({ name: 'starting', isCountingDown: false });
    return success && !cancelled;
  }

  const chosenMicrophone = () =>
    microphoneConstraints(getState().choices.microphoneDeviceId, microphoneProfile);

  function handleEnd(reason?: string) {
    if (getState().phase.name === 'starting') earlyEnd = { reason };
    else void stopRecording(reason);
  }

  function openScreen(source: CaptureSource, showsPointer: boolean): Promise<ScreenRecorder> {
    const sound = {
      ...getState().choices,
      microphoneConstraints: chosenMicrophone(),
      async onMicrophoneRefused() {
        // Only here: the next launch bar asks for it again.
        setState({ choices: { ...getState().choices, microphoneEnabled: false } });
        await tools.showMessage(
          'Microphone access was denied. Recording will continue without microphone audio.',
        );
      },
      onSystemAudioRefused: () =>
        tools.showMessage(
          'System audio is not available for this source. Recording will continue without system audio.',
        ),
    };
    return tools.openScreenRecorder(source, sound, handleEnd, showsPointer);
  }

  /** Null when Windows has to do without. */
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
      notifyFallback(tools.t('launch.helper.windowsFailed'));
      return null;
    }
  }

  async function begin(screen: ScreenRecorder, webcam: WebcamRecorder | null) {
    const name = `recording-${Date.now()}`;
    webcam?.start(`${name}-webcam`);
    await screen.start(name);
    // A video's clock begins with its first picture, and every other clock goes by the video's.
    const startedAt = await Promise.race([
      screen.nextFrameAt(),
      new Promise<number>((resolve) => {
        setTimeout(() => resolve(Date.now()), firstFrameLimitMs);
      }),
    ]);
    clock.reset(startedAt);
    setState({
      phase: { name: 'recording', recording: { screen, webcam, startedAt }, isPaused: false },
      webcamPreviewSuspended: false,
    });
    getBridge().setRecordingState(true, startedAt).catch(ignore);
    if (earlyEnd) void stopRecording(earlyEnd.reason);
  }

  async function startRecording(): Promise<void> {
    recordingAttemptId += 1;
    const attempt = recordingAttemptId;
    const isStale = () => attempt !== recordingAttemptId;
    const acquired: Pick<ScreenRecorder, 'cancel'>[] = [];
    const giveBack = () => {
      for (const recorder of acquired.splice(0)) recorder.cancel();
    };
    earlyEnd = null;
    setPhase({ name: 'starting', isCountingDown: false });
    try {
      const platform = await getBridge().getPlatform();
      const source = await chooseRecordingSource(platform);
      if (!source) {
        await tools.showMessage('Please select a source to record');
        return;
      }
      if (!(await preparePermissions({}, tools.showMessage))) return;
      const { choices, countdownDelay } = getState();
      const webcam = choices.webcamEnabled
        ? await tools.openWebcamRecorder(choices.webcamDeviceId)
        : null;
      if (webcam) acquired.push(webcam);
      const route = await chooseCaptureRoute(platform, source, notifyFallback);
      if (isStale()) return;

      const helper = route === 'helper' ? await openHelper(source, platform) : null;
      if (helper) acquired.push(helper);
      if (isStale()) return;
      if (countdownDelay > 0 && (!(await countDown(countdownDelay)) || isStale())) return;
      // Where its helper fails, Windows can't keep the pointer out of the picture.
      const screen = helper ?? (await openScreen(source, route === 'helper'));
      if (!helper) acquired.push(screen);
      await begin(screen, webcam);
      acquired.length = 0;
    } catch (error) {
      // The camera must not look on while the user reads.
      giveBack();
      if (error instanceof AlreadyToldError) return;
      await tools.showMessage(`Failed to start recording: ${errorToText(error)}`);
    } finally {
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
    const { screen, webcam, startedAt } = recording;
    const bridge = getBridge();
    const webcamTimeOffsetMs = (webcam?.firstFrameAt() ?? startedAt) - startedAt;
    const storingWebcam = webcam?.stop(Math.max(0, elapsedMs - webcamTimeOffsetMs)).catch(ignore);
    const stored = await screen.stop(elapsedMs);
    if (stored && !stored.success) {
      showRecordingFailure(stored.message ?? 'Failed to store the recording.', stored.error);
      return;
    }
    if (!stored?.path) {
      showRecordingFailure('Failed to save the recording.', 'There was no picture to record.');
      return;
    }
    if (reason) await tools.showMessage(`The recording had to end early: ${reason}`);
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
    bridge.hudOverlayClose();
    setPhase({ name: 'idle' });
  }

  /** Also when the capture ends by itself; `reason` is what the user has to know of that. */
  async function stopRecording(reason?: string): Promise<void> {
    recordingAttemptId += 1;
    const { phase } = getState();
    if (phase.name === 'starting' && phase.isCountingDown) await getBridge().cancelCountdown();
    if (phase.name !== 'recording') return;
    const now = Date.now();
    clock.closePause(now);
    setState({ phase: { name: 'finalizing' }, webcamPreviewSuspended: true });
    if (!phase.recording.screen.isHelper) getBridge().setRecordingState(false).catch(ignore);
    try {
      await finalize(phase.recording, clock.elapsed(now), reason);
    } catch (error) {
      if (error instanceof AlreadyToldError) leaveFinalizing();
      else showRecordingFailure(`Failed to finalize the recording. ${errorToText(error)}`);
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
    getBridge().setRecordingPreferences(patch).catch(ignore);
  }

  return {
    store,
    toggleRecording() {
      const { name } = getState().phase;
      if (name === 'idle') void startRecording();
      else if (name === 'recording') void stopRecording();
    },
    async pauseRecording() {
      const { phase } = getState();
      if (phase.name !== 'recording' || phase.isPaused) return;
      if (!(await changes(phase, phase.recording.screen.pause))) return;
      phase.recording.webcam?.pause();
      const now = Date.now();
      clock.markPause(now);
      setPhase({ ...phase, isPaused: true });
      getBridge().pauseCursorCapture(now).catch(ignore);
    },
    async resumeRecording() {
      const { phase } = getState();
      if (phase.name !== 'recording' || !phase.isPaused) return;
      if (!(await changes(phase, phase.recording.screen.resume))) return;
      phase.recording.webcam?.resume();
      const now = Date.now();
      clock.closePause(now);
      setPhase({ ...phase, isPaused: false });
      getBridge().resumeCursorCapture(now).catch(ignore);
    },
    cancelRecording() {
      recordingAttemptId += 1;
      const { phase } = getState();
      if (phase.name !== 'recording') return;
      phase.recording.screen.cancel();
      phase.recording.webcam?.cancel();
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
      bridge.getPlatform().then((platform) => setState({ isMacOS: platform === 'darwin' }), ignore);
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
