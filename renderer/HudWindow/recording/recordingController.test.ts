/*
 * Drives the recording controller through whole recordings, with fakes in place of the recorders,
 * the main process and the dialogs. The `open` helper builds these fakes, connects a controller to
 * them and returns handles with which a test plays the user, the tray, the desktop or a capture
 * that breaks off. The fakes write into one shared log, and `news` empties it, so a test compares
 * both what happened since its last look and in which order. Time stands still unless a test
 * advances it, which is why exact times and lengths can be expected.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import type {
  CaptureSource,
  RecordingInterruption,
  StoredRecordingResult,
  WebcamGap,
} from '../../../bridge/records/recording';
import type { CountdownResult } from '../../../bridge/records/settings';
import { SourceGoneError } from '../../../shell/page/captureRefusals';
import { loadLanguage } from '../../locales/catalogs';
import { say, speak } from '../../locales/say';
import { pendingLiveTranscriber } from './pendingLiveTranscriber';
import { createRecordingController } from './recordingController';

// The clock starts at a round number, so that times in the log can be read as distances from it:
// 1000020 is 20 ms after the start.
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 });
});
// The bridge is a global and spies outlive their test, so both are taken away here; otherwise the
// next test could meet the answers of the last one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  globalThis.quillaryBridge = undefined;
});

interface Setting {
  platform?: NodeJS.Platform;
  source?: CaptureSource | null;
  countdownDelay?: number;
  webcamEnabled?: boolean;
  /**
   * Handed on as they are by the fake webcam, so a test finds the same gaps again in the stored
   * session.
   */
  webcamGaps?: WebcamGap[];
  /** What storing the screen recording answers. */
  stored?: StoredRecordingResult | null;
  /**
   * Decides how opening the screen goes: a promise that stays pending holds the capture back, and
   * one that rejects makes the opening fail. Left out, the capture opens at once.
   */
  openScreen?: (source: CaptureSource) => Promise<void>;
  /** When the first picture comes. */
  firstPictureMs?: number;
  /** How many folders have to be chosen until one takes recordings. */
  refusingFolders?: number;
  /** What the user answers to an offer. */
  accepts?: boolean;
  /** What else the main process answers. */
  answers?: Partial<Record<keyof Bridge, unknown>>;
}

/** A launch bar whose recorders and main process only write down what they are told. */
async function open(setting: Setting = {}) {
  const { platform = 'linux', source = null, countdownDelay = 0, webcamEnabled = false } = setting;
  // The default only replaces undefined. A test that passes null keeps it, and its screen recorder
  // then has nothing to give when it is stopped.
  const { stored = { success: true, path: '/take.webm' } } = setting;
  // Each `open` counts down its own copy, so one setting can be used for two launch bars.
  let { refusingFolders = 0 } = setting;
  // One list for recorders, bridge calls and messages alike, because several tests depend on the
  // order between them, such as a camera that is let go before the message appears.
  const log: string[] = [];
  const note = (text: string) => void log.push(text);
  // Answers by the name of the bridge member. Those of the test are spread last and so replace
  // these, but they can't replace the members in `own`, which are looked up first.
  const answers: Partial<Record<keyof Bridge, unknown>> = {
    getPlatform: platform,
    getRecordingAudioLabConfig: { browserMicrophoneProfile: 'processed' },
    getCountdownDelay: { success: true, delay: countdownDelay },
    getRecordingPreferences: {
      success: true,
      microphoneEnabled: false,
      systemAudioEnabled: false,
      webcamEnabled,
    },
    getSelectedSource: source,
    getDesktopAsksForSource: false,
    isNativeWindowsCaptureAvailable: { available: false },
    startNativeScreenRecording: { success: false, message: 'There is no helper.' },
    quillary: { recordingFinished: async () => note('recordingFinished') },
    ...setting.answers,
  };
  // These four do nothing until the controller has subscribed or has asked for a countdown; the
  // bridge members below then put the real callbacks in their place.
  let endCountdown = (_reply: CountdownResult) => {};
  let pressTrayStop = () => {};
  let chooseSource = (_source: CaptureSource) => {};
  let interrupt = (_interruption: RecordingInterruption) => {};
  const own: Partial<Bridge> = {
    // The countdown has no timer of its own. It lasts until the test calls `endCountdown` or the
    // controller cancels it, however far the clock is advanced.
    startCountdown: () =>
      new Promise((resolve) => {
        note('startCountdown');
        endCountdown = resolve;
      }),
    // Settles the waiting countdown as cancelled. It writes nothing into the log, so a test that
    // wants to know about the call has to spy on it.
    cancelCountdown: async () => {
      endCountdown({ success: false, cancelled: true });
      return { success: true };
    },
    onStopRecordingFromTray(listener) {
      pressTrayStop = listener;
      return () => {};
    },
    onHudOverlayShown: () => () => {},
    onRecordedScreenLost: () => () => {},
    onSelectedSourceChanged(listener) {
      chooseSource = listener;
      return () => {};
    },
    // Counts down before it compares: with 1 the first check gives 0 and refuses, the second gives
    // -1 and accepts. With 0 the first check already accepts.
    async checkRecordingsFolder() {
      refusingFolders -= 1;
      const path = '/takes';
      const error = 'Error: EROFS: read-only file system';
      return refusingFolders < 0 ? { success: true, path } : { success: false, path, error };
    },
    onRecordingInterrupted(listener) {
      interrupt = listener;
      return () => {};
    },
  };
  // Lets a test name only the members that matter to it. A member that is neither in `own` nor
  // `quillary` becomes a function that notes its name with its arguments as JSON, and answers from
  // `answers` or with plain success. Names that begin with "get" are not noted, since questions
  // would only clutter the log.
  globalThis.quillaryBridge = new Proxy(own, {
    get: (members, name: keyof Bridge) => {
      if (name in members) return members[name];
      if (name === 'quillary') return answers.quillary;
      return async (...args: unknown[]) => {
        if (!name.startsWith('get'))
          note([name, ...args.map((arg) => JSON.stringify(arg))].join(' '));
        return name in answers ? answers[name] : { success: true };
      };
    },
  });

  // Both are replaced later: the first when an offer is made, the second when a screen capture has
  // opened. Called earlier, they have no effect.
  let answerOffer = (_isAccepted: boolean) => {};
  let endCapture = (_reason?: string) => {};
  const webcamFiles: string[] = [];
  // Both recorders share these members. Only what `stop` answers differs, and the length it is
  // given goes into the log, where the tests check it.
  const recorder = (name: string, reply: StoredRecordingResult | null) => ({
    start: () => note(`${name} starts`),
    pause: () => note(`${name} pauses`),
    resume: () => note(`${name} resumes`),
    cancel: () => note(`${name} is cancelled`),
    throwAway: (durationMs: number) => note(`${name} is thrown away after ${durationMs} ms`),
    async stop(durationMs: number) {
      note(`${name} stops after ${durationMs} ms`);
      return reply;
    },
  });
  const controller = createRecordingController({
    async openScreenRecorder(source, _sound, onEnded, _showsPointer, signal) {
      // Rejects when the controller takes its request back. Without it, an opening that never
      // settles would keep the controller waiting even after the user has stopped.
      const takenBack = new Promise<never>((_, reject) => {
        signal?.addEventListener('abort', () => reject(signal.reason));
      });
      // Without an `openScreen` the first entry is undefined, which wins the race at once.
      // Otherwise whichever comes first counts: the opening, its failure or the abort.
      await Promise.race([setting.openScreen?.(source), takenBack]);
      // Set only once the capture is open. When the screen is opened again, the handle belongs to
      // the newer capture.
      endCapture = onEnded;
      // With no `since` the first picture is dated 20 ms after the moment it is asked for or, with
      // `firstPictureMs`, after that wait. A given `since` comes back unchanged, so a recording
      // can also count from a time the controller has chosen.
      const nextFrameAt = async (since?: number) => {
        const { firstPictureMs = 0 } = setting;
        if (firstPictureMs > 0) await new Promise((resolve) => setTimeout(resolve, firstPictureMs));
        return since ?? Date.now() + 20;
      };
      return { ...recorder('screen', stored), isPointerInPicture: false, nextFrameAt };
    },
    openWebcamRecorder: async () => ({
      ...recorder('webcam', { success: true, path: '/take-webcam.mp4' }),
      // Replaces the shared `start` to keep the file name as well, apart from the log, so that
      // tests about the order need not know the name.
      start(name: string) {
        webcamFiles.push(name);
        note('webcam starts');
      },
      firstFrame: Promise.resolve({ takenMs: 0, arrivedAt: Date.now() + 50 }),
      timeOffsetMs: null,
      // The webcam's first frame arrives 50 ms after opening and the screen's picture 20 ms after
      // it is asked for. With no time passing between, the webcam begins 30 ms later, the offset
      // that the tests expect.
      findGaps: () => setting.webcamGaps ?? [],
    }),
    showMessage: async (text) => note(`message: ${text}`),
    async ask(text, offer) {
      note(`question: ${text} ${offer}`);
      return setting.accepts ?? true;
    },
    showNotice: (text) => note(`notice: ${text}`),
    showLastingNotice(text) {
      note(`notice: ${say(text)}`);
      return () => note('end of the notice');
    },
    // Settles once, with the user's answer or with false when the controller withdraws the offer,
    // so a withdrawn offer counts as a declined one.
    offer: (text, offer, takenBack) => {
      note(`offer: ${say(text)}. ${say(offer)}`);
      return new Promise((resolve) => {
        answerOffer = resolve;
        takenBack.addEventListener('abort', () => resolve(false));
      });
    },
    showFailure: (text, detail) => note(`failure: ${text} ${detail}`),
  });
  // The bridge has to be in place by now, because the controller subscribes to it here. The
  // settling afterwards lets the first answers arrive before a test presses anything.
  controller.connect();
  const settle = () => vi.advanceTimersByTimeAsync(0);
  await settle();
  return {
    controller,
    webcamFiles,
    phase: () => controller.store.getState().phase.name,
    /** What has happened since this was asked last. */
    news: async () => {
      // Advancing by nothing runs the promise callbacks that are waiting and leaves the clock
      // where it is. Taking the lines out with `splice` then makes the next call begin with an
      // empty log.
      await settle();
      return log.splice(0);
    },
    pressTrayStop: () => pressTrayStop(),
    chooseSource: (source: CaptureSource) => chooseSource(source),
    endCountdown: (reply?: Partial<CountdownResult>) => endCountdown({ success: true, ...reply }),
    endCapture: (reason?: string) => endCapture(reason),
    answerOffer: (isAccepted: boolean) => answerOffer(isAccepted),
    interrupt: (reason: RecordingInterruption['reason']) => interrupt({ reason, message: '' }),
  };
}

const screen: CaptureSource = { id: 'screen:1:0', name: 'Screen 1' };

// The length is 2000 ms before the first pause and 1000 ms after it. The 5000 ms and 500 ms spent
// paused are left out, which makes 3000 ms.
test('a recording leads to the editor, and its pauses are not counted', async () => {
  const webcamGaps = [{ startMs: 1000, endMs: null }];
  const setting = { source: screen, webcamEnabled: true, webcamGaps };
  const { controller, phase, news } = await open(setting);
  controller.toggleRecording();
  // Pressed again while the start is still under way. It neither stops that start nor begins a
  // second one, as each recorder starts once in the log.
  controller.toggleRecording();
  expect(await news()).toEqual([
    'webcam starts',
    'screen starts',
    'setRecordingState true 1000020',
  ]);
  // 20 ms until the first picture and 2000 ms of recording.
  await vi.advanceTimersByTimeAsync(2020);
  controller.pauseRecording();
  await vi.advanceTimersByTimeAsync(5000);
  controller.resumeRecording();
  await vi.advanceTimersByTimeAsync(1000);
  controller.pauseRecording();
  await vi.advanceTimersByTimeAsync(500);
  await news();
  controller.toggleRecording();
  expect(phase()).toBe('finalizing');
  // A press while the take is being stored must not begin a new recording or stop this one twice.
  controller.toggleRecording();
  // The webcam began 30 ms after the screen, at 50 ms instead of 20 ms, so its own length is 3000
  // less 30 ms. The same 30 goes into the session, so that the two can be laid over each other.
  expect(await news()).toEqual([
    'setRecordingState false',
    'webcam stops after 2970 ms',
    'screen stops after 3000 ms',
    'setCurrentVideoPath "/take.webm" {"hideOverlayCursorByDefault":false,"isNewRecording":true}',
    'switchToEditor',
    'setCurrentRecordingSession {"videoPath":"/take.webm","webcamPath":"/take-webcam.mp4","timeOffsetMs":30,"webcamGaps":[{"startMs":1000,"endMs":null}],"hideOverlayCursorByDefault":false}',
    'recordingFinished',
    'hudOverlayDone',
  ]);
});

// Elsewhere the countdown runs while the capture opens. Here the desktop's own window has to be
// answered first, or the seconds would be over before the user has chosen.
test('a desktop that asks what to record does so before the countdown', async () => {
  const countdownDelay = 3;
  const answers = { getDesktopAsksForSource: true };
  let choose = () => {};
  // Stays open until `choose` is called, like a desktop window that waits for its user.
  const openScreen = () =>
    new Promise<void>((resolve) => {
      choose = resolve;
    });
  const chosen = await open({ source: screen, countdownDelay, answers, openScreen });
  chosen.controller.toggleRecording();
  const notice = 'notice: Choose in your desktop’s window what to record.';
  expect(await chosen.news()).toContain(notice);
  choose();
  // The notice goes before the first number is shown, and it goes just once.
  expect(await chosen.news()).toEqual(['end of the notice', 'startCountdown']);
  expect(chosen.controller.store.getState().phase).toMatchObject({ isCaptureOpen: true });
  chosen.endCountdown();
  expect(await chosen.news()).toEqual(['screen starts']);
  // Its last number would else be the first picture, which counts from its end all the same.
  await vi.advanceTimersByTimeAsync(500);
  // The countdown ended at 1000000 and the recording counts from there. The fake gives back the
  // time it was asked about, without the 20 ms it adds otherwise.
  expect(await chosen.news()).toEqual(['setRecordingState true 1000000']);

  const elsewhere = await open({ source: screen, countdownDelay, answers });
  elsewhere.controller.toggleRecording();
  await elsewhere.news();
  // The numbers were not in the picture, so there is nothing to wait for: the recording is under
  // way without the clock being advanced.
  elsewhere.endCountdown({ wasOutOfPicture: true });
  expect((await elsewhere.news()).at(-1)).toMatch('setRecordingState true');

  // An AbortError means that the user closed the desktop's window. That is a decision and not a
  // failure, so no message follows the notice.
  const refuse = () => Promise.reject(new DOMException('Nothing was chosen', 'AbortError'));
  const refused = await open({ source: screen, countdownDelay, answers, openScreen: refuse });
  refused.controller.toggleRecording();
  expect((await refused.news()).slice(-2)).toEqual([notice, 'end of the notice']);
  expect(refused.phase()).toBe('idle');

  // The desktop never answers here. The second press aborts the signal, which is the one thing
  // that can end this opening.
  const unanswered = await open({
    source: screen,
    answers,
    openScreen: () => new Promise(() => {}),
  });
  unanswered.controller.toggleRecording();
  expect(await unanswered.news()).toContain(notice);
  unanswered.controller.toggleRecording();
  expect(await unanswered.news()).toEqual(['end of the notice']);
  expect(unanswered.phase()).toBe('idle');
});

test('a double click pauses or resumes a recording once', async () => {
  const { controller, news } = await open({ source: screen });
  controller.toggleRecording();
  await news();
  for (const [press, word] of [
    [controller.pauseRecording, 'pauses'],
    [controller.resumeRecording, 'resumes'],
  ] as const) {
    // Both presses come before any promise callback can run, so the second finds the first one
    // still unfinished.
    void press();
    void press();
    expect((await news()).filter((line) => line.startsWith('screen'))).toEqual([`screen ${word}`]);
  }
});

// The clock jumps an hour ahead in the middle. The length is still 1000 ms before the jump and
// 1000 ms after it, so it can't be the difference of two system times.
test('a corrected system clock changes nothing about the length of a recording', async () => {
  const { controller, news } = await open({ source: screen });
  controller.toggleRecording();
  await vi.advanceTimersByTimeAsync(1020);
  vi.setSystemTime(Date.now() + 3_600_000);
  await vi.advanceTimersByTimeAsync(1000);
  await news();
  controller.toggleRecording();
  expect(await news()).toContain('screen stops after 2000 ms');
});

test('a capture that ends by itself is kept like one that was stopped', async () => {
  const { controller, news, endCapture } = await open({ source: screen });
  controller.toggleRecording();
  await news();
  // No reason is given, which is how a capture ends that was closed and did not break.
  endCapture();
  expect(await news()).toContain('switchToEditor');
});

// The first picture comes after 300 ms, so 100 ms falls into the wait for it and 2000 ms into the
// running recording. Both have to end with the same words and with the webcam let go.
test.each([
  ['before its first picture', 100],
  ['later', 2000],
])('a disk that is full %s is told in words, and the webcam goes as well', async (_, afterMs) => {
  const { controller, news, endCapture } = await open({
    source: screen,
    webcamEnabled: true,
    firstPictureMs: 300,
    stored: null,
  });
  controller.toggleRecording();
  await vi.advanceTimersByTimeAsync(afterMs);
  endCapture('Error: ENOSPC: no space left on device, write');
  // Long enough for the first picture of the early case to fall due, so that a start which was
  // still waiting for it would show up in the log.
  await vi.advanceTimersByTimeAsync(500);
  expect((await news()).slice(-2)).toEqual([
    'webcam is cancelled',
    'failure: Failed to save the recording. The disk is full.',
  ]);
});

// The capture and the camera open while the seconds are counted, so a stop has to let go of both.
// Neither line says that a recorder started, and nothing is stored.
test('stopping during the countdown gives back what was opened and records nothing', async () => {
  const { controller, phase, news, pressTrayStop } = await open({
    source: screen,
    countdownDelay: 3,
    webcamEnabled: true,
  });
  controller.toggleRecording();
  expect(await news()).toEqual(['startCountdown']);
  pressTrayStop();
  expect(await news()).toEqual(['webcam is cancelled', 'screen is cancelled']);
  expect(phase()).toBe('idle');
});

// Follows what was opened early through several changes of mind. A change may replace only what it
// affects, and at the end of the countdown nothing should be left to open.
test('what is chosen while the seconds are counted is ready when they end', async () => {
  const openScreen = vi.fn(async () => {});
  const setting = { source: screen, countdownDelay: 3, openScreen, webcamEnabled: true };
  const { controller, news, chooseSource, endCountdown } = await open(setting);
  controller.toggleRecording();
  expect(await news()).toEqual(['startCountdown']);
  expect(openScreen).toHaveBeenLastCalledWith(screen);
  // Without the webcam its recorder is let go at once, while the screen stays open.
  controller.changeChoices({ webcamEnabled: false });
  expect(await news()).toContain('webcam is cancelled');
  const notes: CaptureSource = { id: 'window:7', name: 'Notes' };
  chooseSource(notes);
  expect(await news()).toEqual(['screen is cancelled']);
  expect(openScreen).toHaveBeenLastCalledWith(notes);
  // The sound is recorded with the screen, so a microphone means opening the screen anew; the
  // webcam has its own recorder and leaves it alone.
  controller.changeChoices({ microphoneEnabled: true });
  controller.changeChoices({ webcamEnabled: true });
  await news();
  // Once at the start, once for the other window and once for the microphone. Switching the webcam
  // off and on adds none.
  expect(openScreen).toHaveBeenCalledTimes(3);
  endCountdown();
  expect((await news()).slice(0, 2)).toEqual(['webcam starts', 'screen starts']);
});

// With no countdown the recorders start at once, and the changes fall into the 300 ms before the
// first picture. By then a newly opened capture would have no recording to belong to.
test('what is chosen once the recording begins opens nothing that would stay open', async () => {
  const openScreen = vi.fn(async () => {});
  const setting = { source: screen, openScreen, webcamEnabled: true, firstPictureMs: 300 };
  const { controller, phase, news, chooseSource } = await open(setting);
  controller.toggleRecording();
  expect(await news()).toEqual(['webcam starts', 'screen starts']);
  controller.changeChoices({ microphoneEnabled: true });
  chooseSource({ id: 'window:7', name: 'Notes' });
  await vi.advanceTimersByTimeAsync(500);
  expect(phase()).toBe('recording');
  expect(openScreen).toHaveBeenCalledTimes(1);
});

// Without a picture there is no beginning to count from, so the recorder is cancelled and not
// stopped, and the main process is never told of a recording.
test('stopping before the first picture has come records nothing', async () => {
  const { controller, phase, news, pressTrayStop } = await open({
    source: screen,
    firstPictureMs: 300,
  });
  controller.toggleRecording();
  expect(await news()).toEqual(['screen starts']);
  pressTrayStop();
  // Goes past the 300 ms, so that the picture falls due after the stop and must not bring the
  // recording back to life.
  await vi.advanceTimersByTimeAsync(500);
  expect(await news()).toEqual(['screen is cancelled']);
  expect(phase()).toBe('idle');
});

test('a window that closes while the seconds are counted is opened once more, to tell why', async () => {
  const openScreen = vi.fn(async () => {});
  const setting = { source: screen, countdownDelay: 3, openScreen };
  const { controller, phase, news, endCapture, endCountdown } = await open(setting);
  controller.toggleRecording();
  await news();
  // Set after the first opening has succeeded, so only the second one fails. Its error supplies
  // the reason, as the end of the capture gave none.
  openScreen.mockRejectedValue(new Error('The window is gone'));
  endCapture();
  endCountdown();
  expect((await news()).at(-1)).toBe('message: Failed to start recording: The window is gone');
  expect(phase()).toBe('idle');
});

test('a window that has closed before is told at once, and no seconds are counted', async () => {
  const openScreen = () => Promise.reject(new Error('The window is gone'));
  const { controller, phase, news } = await open({ source: screen, countdownDelay: 3, openScreen });
  // The fake `cancelCountdown` leaves no line in the log, so it is watched here. The spy still
  // calls it, which ends the waiting countdown.
  const cancelCountdown = vi.spyOn(globalThis.quillaryBridge!, 'cancelCountdown');
  controller.toggleRecording();
  expect(await news()).toEqual([
    'startCountdown',
    'message: Failed to start recording: The window is gone',
  ]);
  expect(cancelCountdown).toHaveBeenCalled();
  expect(phase()).toBe('idle');
});

// The order of the two lines matters as much as their words: the camera goes first and doesn't
// stay on while the user reads. The second row shows that a missing reason leaves no dangling
// colon.
test.each([
  ['The screen is gone', 'message: Failed to start recording: The screen is gone'],
  ['', 'message: Failed to start recording'],
])('a failed start switches the camera off before it tells the reason %j', async (reason, told) => {
  const { controller, phase, news } = await open({
    source: screen,
    webcamEnabled: true,
    openScreen: () => Promise.reject(new Error(reason)),
  });
  controller.toggleRecording();
  expect(await news()).toEqual(['webcam is cancelled', told]);
  expect(phase()).toBe('idle');
});

// The phase turns to recording before there is a picture, so that the user is told of the wait,
// but the time begins with the picture.
test('a recording counts from its first picture on, and tells when there is none', async () => {
  const { controller, phase, news } = await open({ source: screen, firstPictureMs: 9000 });
  controller.toggleRecording();
  await vi.advanceTimersByTimeAsync(4000);
  expect(phase()).toBe('recording');
  // There is nothing to pause yet, so the press does nothing: no recorder pauses, and the length
  // below is not shortened.
  controller.pauseRecording();
  expect(await news()).toEqual(['screen starts', expect.stringMatching(/^notice: .*minimised/)]);
  // Brings the clock to 1010020. The picture fell due at 1009000 and is dated 1009020, which
  // leaves a length of 1000 ms.
  await vi.advanceTimersByTimeAsync(6020);
  expect(await news()).toEqual(['setRecordingState true 1009020']);
  controller.toggleRecording();
  expect(await news()).toContain('screen stops after 1000 ms');
});

test('a folder that takes no recordings is told in words, and another can be chosen', async () => {
  const question =
    "question: Recordings can't be saved in /takes. The folder is write-protected. Choose another folder";
  // One refusal: the folder is refused at first and accepted after another was chosen. A user who
  // declines the offer stays with the refusal, and nothing is opened.
  const given = { source: screen, refusingFolders: 1 };
  const refused = await open({ ...given, accepts: false });
  refused.controller.toggleRecording();
  expect(await refused.news()).toEqual([question]);
  expect(refused.phase()).toBe('idle');

  const { controller, news } = await open(given);
  controller.toggleRecording();
  const happened = await news();
  expect(happened.slice(0, 3)).toEqual([question, 'chooseRecordingsDirectory', 'screen starts']);
});

test('a refused recording is told with its reason, and the next one can begin', async () => {
  const stored = {
    success: false,
    message: 'Failed to store video',
    error: 'It is empty',
  } as const;
  const { controller, phase, news } = await open({ source: screen, stored });
  controller.toggleRecording();
  await news();
  controller.toggleRecording();
  const happened = await news();
  expect(happened.at(-1)).toBe('failure: Failed to store video It is empty');
  // The launch bar isn't done after a failed take, so this call must not come; the phase is idle
  // again and a new recording can begin.
  expect(happened).not.toContain('hudOverlayDone');
  expect(phase()).toBe('idle');
});

// Throwing away holds the recorders back instead of cancelling them, so that the offer can still
// be accepted. Length, webcam offset and transcript have to survive until then.
test('a recording that was thrown away can be brought back as whole as it was', async () => {
  const { controller, phase, news, answerOffer } = await open({
    source: screen,
    webcamEnabled: true,
  });
  controller.toggleRecording();
  await vi.advanceTimersByTimeAsync(2020);
  await news();
  const transcript = { text: 'Oh no', words: [] };
  const stop = vi.fn(async () => transcript);
  // Fills in the rest of the interface; only `stop` is of interest, since it yields the
  // transcript.
  const quiet = { onUpdate: () => () => {}, start: async () => {}, pause() {}, resume() {} };
  pendingLiveTranscriber.current = { ...quiet, stop };
  const recordingFinished = vi.spyOn(globalThis.quillaryBridge!.quillary!, 'recordingFinished');
  void controller.cancelRecording();
  expect(await news()).toEqual([
    'pauseCursorCapture 1002020',
    'setRecordingState false',
    'screen is thrown away after 2000 ms',
    'webcam is thrown away after 2000 ms',
    'offer: Recording thrown away. Bring it back',
  ]);
  // The launch bar is free for the next recording while the offer stands. The transcriber has been
  // taken out for the same reason, though its text is kept.
  expect([phase(), pendingLiveTranscriber.current]).toEqual(['idle', null]);
  expect(stop).toHaveBeenCalled();

  // A minute passes before the answer. The lengths below are still 2000 ms and, for the webcam, 30
  // ms less, because they were fixed when the recording was thrown away.
  await vi.advanceTimersByTimeAsync(60_000);
  answerOffer(true);
  expect(await news()).toEqual([
    'webcam stops after 1970 ms',
    'screen stops after 2000 ms',
    expect.stringContaining('setCurrentVideoPath "/take.webm"'),
    'switchToEditor',
    expect.stringContaining('"webcamPath":"/take-webcam.mp4","timeOffsetMs":30'),
    'recordingFinished',
    'hudOverlayDone',
  ]);
  // The transcript comes from the transcriber that was stopped at the time of throwing away, and
  // it goes along with the take that is brought back.
  expect(recordingFinished).toHaveBeenCalledWith({ videoPath: '/take.webm', transcript });
});

// Two ways to lose a take for good: the offer is declined, or the next recording begins. In the
// second the old recorder is cancelled before the new one starts.
test('a recording that was thrown away goes with its notice, and with the next recording', async () => {
  const { controller, news, answerOffer } = await open({ source: screen });
  const throwAway = async () => {
    controller.toggleRecording();
    await news();
    void controller.cancelRecording();
    await news();
  };
  await throwAway();
  answerOffer(false);
  expect(await news()).toEqual(['screen is cancelled']);
  await throwAway();
  controller.toggleRecording();
  expect((await news()).slice(0, 2)).toEqual(['screen is cancelled', 'screen starts']);
});

// What a first press does depends on the system and on whether a source is chosen. The settings
// are small enough that the whole log can be compared, so an extra message or call would be
// noticed too.
test.each<[string, Setting, string[]]>([
  [
    'Linux takes the whole screen without a choice',
    {},
    [
      'selectSource {"id":"screen:linux-portal","name":"Screen","display_id":"","thumbnail":null,"appIcon":null,"sourceType":"screen"}',
      'screen starts',
      'setRecordingState true 1000020',
    ],
  ],
  [
    'other systems ask for a choice',
    { platform: 'win32' },
    ['message: Please select a source to record'],
  ],
  [
    'Windows records in the launch bar as long as it has no helper',
    { platform: 'win32', source: screen },
    [
      'isNativeWindowsCaptureAvailable',
      'notice: Native Windows capture is unavailable. Falling back to browser capture.',
      'screen starts',
      'setRecordingState true 1000020',
    ],
  ],
])('%s', async (_, setting, expected) => {
  const { controller, news } = await open(setting);
  controller.toggleRecording();
  expect(await news()).toEqual(expected);
});

/**
 * Both macOS permissions are there, so the check before a recording passes without a dialog. No
 * lost take can be recovered either, so a failed stop stays a failed one.
 */
const granted = {
  getScreenRecordingPermissionStatus: { success: true, status: 'granted' },
  getAccessibilityPermissionStatus: { success: true, trusted: true },
  getLastNativeCaptureDiagnostics: { success: true, diagnostics: null },
  recoverNativeScreenRecording: { success: false },
};
/**
 * The system and the source are set after the spread and can't be changed by `setting`. The
 * answers of a test come last of all and so can replace those of the helper.
 */
const onMac = (answers: Setting['answers'] = {}, setting: Setting = {}) =>
  open({
    ...setting,
    platform: 'darwin',
    source: screen,
    answers: {
      ...granted,
      startNativeScreenRecording: {
        success: true,
        microphoneFallbackRequired: false,
        startedAt: 1_000_000,
        name: 'recording-7',
      },
      resumeNativeScreenRecording: { success: true, startedAt: 1_002_900 },
      stopNativeScreenRecording: { success: true, path: '/take.mp4' },
      ...answers,
    },
  });
const helperStarts =
  'startNativeScreenRecording {"id":"screen:1:0","name":"Screen 1"} {"capturesSystemAudio":false,"capturesMicrophone":false}';
/**
 * The last brace closes the options, so the new member lands in them and not in the source.
 */
const helperWaits = helperStarts.replace(/}$/, ',"hasCountdown":true}');

// The helper is started and paused before the seconds are counted, so that it only has to resume
// when they end.
test('a helper waits during the countdown, and is at work until its take is stored', async () => {
  const { controller, news, endCountdown } = await onMac({
    getCountdownDelay: { success: true, delay: 3 },
  });
  controller.toggleRecording();
  expect(await news()).toEqual([helperWaits, 'pauseNativeScreenRecording', 'startCountdown']);
  await vi.advanceTimersByTimeAsync(3000);
  endCountdown();
  // The helper says it resumed at 1002900, while the clock shows 1003000. Its own time is the one
  // passed on, as it knows best when its pictures began.
  expect(await news()).toEqual(['resumeNativeScreenRecording', 'setRecordingState true 1002900']);
  controller.pauseRecording();
  expect(await news()).toEqual(['pauseNativeScreenRecording', 'pauseCursorCapture 1003000']);
  // Stopped out of a pause, without resuming first. The helper is stopped before the recording
  // state is cleared, the other way round from recorders in the launch bar.
  controller.toggleRecording();
  expect(await news()).toEqual([
    'stopNativeScreenRecording',
    'setRecordingState false',
    'setCurrentVideoPath "/take.mp4" {"hideOverlayCursorByDefault":false,"isNewRecording":true}',
    'switchToEditor',
    'recordingFinished',
    'hudOverlayDone',
  ]);
});

test('the webcam’s take is named after that of the helper, and so stays with it', async () => {
  const { controller, news, webcamFiles } = await onMac({}, { webcamEnabled: true });
  controller.toggleRecording();
  expect(await news()).toContain('webcam starts');
  // The name comes from the helper's answer, so the webcam can't start writing before the helper
  // has given it.
  expect(webcamFiles).toEqual(['recording-7-webcam']);
});

test('a helper that is stopped during the countdown keeps nothing', async () => {
  const { controller, phase, news, pressTrayStop } = await onMac({
    getCountdownDelay: { success: true, delay: 3 },
  });
  controller.toggleRecording();
  await news();
  pressTrayStop();
  // The helper has been started already and may have a file, so it is told to discard it. Nothing
  // is stored and no editor opens.
  expect(await news()).toEqual(['stopNativeScreenRecording {"discard":true}']);
  expect(phase()).toBe('idle');
});

// The pause has to be granted by the helper before anything else follows it. Here the cursor
// capture is not paused and the phase stays unpaused, or the parts would drift apart.
test('a helper that refuses to pause goes on, and so does everything else', async () => {
  const refusal = { success: false, message: 'Failed to pause native screen recording' };
  const { controller, news } = await onMac({ pauseNativeScreenRecording: refusal });
  controller.toggleRecording();
  await news();
  controller.pauseRecording();
  // The refusal carries no detail, which the fake writes out as "undefined".
  expect(await news()).toEqual([
    'pauseNativeScreenRecording',
    'failure: Failed to pause native screen recording undefined',
  ]);
  expect(controller.store.getState().phase).toMatchObject({ name: 'recording', isPaused: false });
});

// The same event has three outcomes: a take that can be stored opens the editor, a lost window
// leads to a new choice, and any other end is told with what the helper's diagnostics know.
test('a helper that ends by itself leads to the editor, or the user learns why not', async () => {
  const saved = await onMac();
  saved.controller.toggleRecording();
  await saved.news();
  saved.interrupt('window-unavailable');
  expect(await saved.news()).toContain('switchToEditor');

  const stopNativeScreenRecording = { success: false, message: 'Nothing was recorded.' };
  const windowGone = await onMac({ stopNativeScreenRecording });
  windowGone.controller.toggleRecording();
  await windowGone.news();
  windowGone.interrupt('window-unavailable');
  expect((await windowGone.news()).slice(-2)).toEqual([
    'message: The selected window is no longer capturable. Please reselect a window.',
    'openSourceSelector',
  ]);
  expect(windowGone.phase()).toBe('idle');

  // The reason and the path both appear in the failure below, so the user learns where a file was
  // left even though the stop failed.
  const diagnostics = { error: 'No room', outputPath: '/take.mp4', fileSizeBytes: 7 };
  const broken = await onMac({
    stopNativeScreenRecording,
    getLastNativeCaptureDiagnostics: { success: true, diagnostics },
  });
  broken.controller.toggleRecording();
  await broken.news();
  broken.interrupt('capture-stopped');
  expect((await broken.news()).at(-1)).toBe(
    'failure: Recording stopped unexpectedly. No room. Saved file: /take.mp4',
  );
});

test('why a recording can not start is said in the language of the page', async () => {
  speak(await loadLanguage('de'));
  // The language is shared by the whole page, so it has to be set back even when this test fails;
  // the tests after it expect English words.
  onTestFinished(async () => speak(await loadLanguage('en')));
  const { controller, news } = await open({
    source: screen,
    openScreen: () => Promise.reject(new SourceGoneError()),
  });
  controller.toggleRecording();
  expect((await news()).at(-1)).toMatch(/^message: .*ist nicht mehr da/);
});

// A start that fails usually brings a message. Here the user has already been told, so the attempt
// to start is the whole log.
test('where macOS has asked for a permission, nothing more is said', async () => {
  const { controller, phase, news } = await onMac({
    startNativeScreenRecording: { success: false, userNotified: true },
  });
  controller.toggleRecording();
  expect(await news()).toEqual([helperStarts]);
  expect(phase()).toBe('idle');
});

// The bridge has no answer of its own for the helper here, so the default refuses the start. The
// countdown comes after the fallback; begun earlier, it would have run for a helper that never
// recorded.
test('Windows records in the launch bar when its helper fails, and counts down only then', async () => {
  const { controller, news } = await open({
    platform: 'win32',
    source: screen,
    countdownDelay: 3,
    answers: { isNativeWindowsCaptureAvailable: { available: true } },
  });
  // Keeps anything written to the error console out of the test's output.
  vi.spyOn(console, 'error').mockReturnValue();
  controller.toggleRecording();
  expect(await news()).toEqual([
    'isNativeWindowsCaptureAvailable',
    helperWaits,
    'notice: Native Windows capture failed to start. Falling back to browser capture.',
    'startCountdown',
  ]);
});
