import { toEpochMs, toMonotonicMs } from '../../../bridge/monotonicTime';
import { getBridge } from '../../../bridge/page';
import type {
  BrowserMicrophoneProfile,
  RecordingPreferences,
} from '../../../bridge/records/settings';
import { say } from '../../locales/say';
import { chooseCaptureRoute } from './chooseCaptureRoute';
import { chooseRecordingSource } from './chooseRecordingSource';
import { createRecorderOpeners } from './createRecorderOpeners';
import { describeStorageFailure } from './describeStorageFailure';
import { errorToText } from './errorToText';
import { findRecordingsFolder } from './findRecordingsFolder';
import { type EndedRecording, finishRecording, type RecordingFailure } from './finishRecording';
import { takeLiveTranscript } from './handOverRecording';
import { AlreadyToldError } from './helper/helperFailures';
import { isRefusal } from './isRefusal';
import { keepReady } from './keepReady';
import { microphoneConstraints } from './microphoneConstraints';
import type { ScreenRecorder } from './openScreenRecorder';
import type { WebcamRecorder } from './openWebcamRecorder';
import { preparePermissions } from './preparePermissions';
import { RecordingClock } from './RecordingClock';
import {
  createRecordingStateStore,
  type RecordingPhase,
  type RecordingTools,
  type RunningRecording,
} from './recordingState';

const ignore = () => {};
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * When the countdown has ended, and how long its window may still be in the picture; null without a
 * countdown.
 */
type Countdown = { endedAt: number; fadesMs: number } | null;

/** Usually the first picture comes at once. A window that is minimised has none. */
const firstPictureMs = 500;
const patienceMs = 3000;
/** How long a desktop may take to close the countdown's window. */
const countdownFadesMs = 500;

export type RecordingController = ReturnType<typeof createRecordingController>;

/** From the record button to the editor that opens on the recording. */
export function createRecordingController(tools: RecordingTools) {
  const store = createRecordingStateStore();
  const { getState, setState } = store;
  const setPhase = (phase: RecordingPhase) => setState({ phase });
  const clock = new RecordingClock();
  let microphoneProfile: BrowserMicrophoneProfile = 'processed';
  /**
   * Grows when a recording is ended or cancelled. A start that finds another number than its own
   * releases what it has opened.
   */
  let recordingAttemptId = 0;
  /** Set when the capture has ended by itself before the recording began. */
  let earlyEnd: { reason: string | undefined } | null = null;
  /** It is being paused or resumed. */
  let changingPhase: RecordingPhase | null = null;
  /** Called when the user changes a choice before the recording begins. */
  let followChoices = ignore;
  /** Takes back the offer to bring back the recording that was thrown away. */
  let forgetThrownAway = ignore;

  /** Null when it was cancelled. A `failure` ends it, because there is nothing to record. */
  async function countDown(seconds: number, isInPictures: boolean, failure: Promise<never>) {
    const bridge = getBridge();
    const counting = Promise.race([bridge.startCountdown(seconds), failure]);
    const { success, cancelled, wasOutOfPicture } = await counting.catch(async (error) => {
      await bridge.cancelCountdown();
      throw error;
    });
    if (!success || cancelled) return null;
    const fadesMs = isInPictures && !wasOutOfPicture ? countdownFadesMs : 0;
    return { endedAt: Date.now(), fadesMs } satisfies Countdown;
  }

  function handleEnd(failure?: string) {
    const reason = failure && describeStorageFailure(failure);
    if (getState().phase.name === 'starting') earlyEnd = { reason };
    else void stopRecording(reason);
  }

  const { notifyFallback, openScreen, openWebcam, openChosen, openHelper } = createRecorderOpeners({
    store,
    tools,
    getMicrophone: () =>
      microphoneConstraints(getState().choices.microphoneDeviceId, microphoneProfile),
    onEnded: handleEnd,
  });

  /**
   * Starts the recorders and waits a moment for the first picture. What was said since the end of a
   * countdown is recorded as well.
   */
  async function begin(
    screen: ScreenRecorder,
    webcam: WebcamRecorder | null,
    countdown: Countdown,
  ) {
    const name = screen.name ?? `recording-${Date.now()}`;
    webcam?.start(`${name}-webcam`);
    await screen.start(name);
    clock.reset(performance.now());
    const takeFirstPicture = async () => {
      if (countdown?.fadesMs) await wait(countdown.fadesMs);
      return screen.nextFrameAt(countdown?.endedAt);
    };
    const firstPicture = takeFirstPicture();
    await Promise.race([firstPicture, wait(firstPictureMs)]);
    return { firstPicture };
  }

  /** From now on the user can pause and stop the recording. */
  function enterRecording(recording: RunningRecording, firstPicture: Promise<number>) {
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
    const takenAt = toMonotonicMs(screen.takenAt?.(frame) ?? frame.arrivedAt);
    // A webcam that couldn't be opened at first may come after a pause.
    webcam.timeOffsetMs = takenAt - startedAt - clock.paused(performance.now());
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
    forgetThrownAway();
    setPhase({ name: 'starting', isCaptureOpen: false });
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
        const { microphoneEnabled, microphoneDeviceId, systemAudioEnabled } = getState().choices;
        const sound = { microphoneEnabled, microphoneDeviceId, systemAudioEnabled };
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
      let countdown: Countdown = null;
      if (countdownDelay > 0) {
        // A desktop that asks shows the countdown's window in its pictures, too.
        setPhase({ name: 'starting', isCaptureOpen: fixed !== null });
        countdown = await countDown(countdownDelay, asksUser, screens.failure);
        if (!countdown) return;
        if (earlyEnd && !fixed) {
          // Opening the capture once more shows why it has ended.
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
      const { firstPicture } = await begin(screen, webcam, countdown);
      if (isStale()) return;
      acquired.length = 0;
      enterRecording({ screen, webcam, startedAt: null }, firstPicture);
    } catch (error) {
      // The camera is released first, so that it isn't on while the user reads the message.
      giveBack();
      if (error instanceof AlreadyToldError || isRefusal(error)) return;
      const reason = errorToText(error, '');
      await tools.showMessage(
        reason
          ? say('launch.permissions.failedToStart', { error: reason })
          : say('launch.permissions.failedToStartGeneric'),
      );
    } finally {
      stopFollowing();
      followChoices = ignore;
      giveBack();
      if (getState().phase.name === 'starting') setPhase({ name: 'idle' });
    }
  }

  const leaveFinalizing = () =>
    setState({ phase: { name: 'idle' }, webcamPreviewSuspended: false });

  function showRecordingFailure({ text, detail }: RecordingFailure) {
    leaveFinalizing();
    tools.showFailure(text, detail);
  }

  /** From now on nothing belongs to the recording any more. */
  function endRecording({ recording, isPaused }: RecordingPhase & { name: 'recording' }) {
    const now = performance.now();
    clock.closePause(now);
    if (!recording.screen.isHelper) {
      // Tells the main process the exact time at which the recording of the pointer has ended.
      if (!isPaused) getBridge().pauseCursorCapture(toEpochMs(now)).catch(ignore);
      getBridge().setRecordingState(false).catch(ignore);
    }
    return { ...recording, elapsedMs: clock.elapsed(now), transcript: takeLiveTranscript() };
  }

  /**
   * Stops and stores the recording. When the capture has ended by itself, `reason` tells the user
   * why.
   */
  async function stopRecording(reason?: string): Promise<void> {
    recordingAttemptId += 1;
    const { phase } = getState();
    if (phase.name === 'recording') return showInEditor(endRecording(phase), reason);
    if (phase.name !== 'starting') return;
    phase.question?.abort();
    await getBridge().cancelCountdown();
  }

  async function showInEditor(recording: EndedRecording, reason?: string): Promise<void> {
    setState({ phase: { name: 'finalizing' }, webcamPreviewSuspended: true });
    try {
      const failure = await finishRecording(recording, reason, tools.showMessage);
      if (failure) showRecordingFailure(failure);
    } catch (error) {
      if (error instanceof AlreadyToldError) leaveFinalizing();
      else {
        const text = say('launch.recording.notFinalized');
        showRecordingFailure({ text, detail: describeStorageFailure(errorToText(error)) });
      }
    }
  }

  /**
   * False when the recorder refuses, or when the recording has ended meanwhile. A double click asks
   * again while the recorder is still at work, and changes nothing.
   */
  async function changes(phase: RecordingPhase, work: () => void | Promise<void>) {
    if (changingPhase === phase) return false;
    changingPhase = phase;
    try {
      await work();
      return getState().phase === phase;
    } catch (error) {
      tools.showFailure(errorToText(error));
      return false;
    } finally {
      changingPhase = null;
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
    /** Ends the recording, which goes unless the user wants it back before the next one. */
    async cancelRecording() {
      const { phase } = getState();
      if (phase.name !== 'recording') return;
      const recording = endRecording(phase);
      const { screen, webcam, elapsedMs } = recording;
      screen.throwAway(elapsedMs);
      webcam?.throwAway(elapsedMs);
      setPhase({ name: 'idle' });
      const offer = new AbortController();
      forgetThrownAway = () => offer.abort();
      const text = 'launch.recording.thrownAway';
      if (await tools.offer(text, 'launch.recording.bringBack', offer.signal)) {
        await showInEditor(recording);
      } else {
        screen.cancel();
        webcam?.cancel();
      }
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
      let endScreenNotice = () => {};
      const endings = [
        bridge.onStopRecordingFromTray(() => void stopRecording()),
        bridge.onRecordedScreenLost((isLost) => {
          if (isLost) endScreenNotice = tools.showLastingNotice('launch.recording.screenLost');
          else endScreenNotice();
        }),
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
