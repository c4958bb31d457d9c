/*
 * Drives the real HudWindow in jsdom, with a fake recorder and a fake bridge in place of what lies
 * behind it. openLaunchBar sets both up for a platform and a phase and mounts the window; the
 * tests then click buttons by name, push new phases into the recorder's store and look at the page
 * or at the spies. The recorder, the root and the mouse log are shared by the tests, so they are
 * set anew or cleaned up around each one.
 */
import { setTimeout as sleep } from 'node:timers/promises';
// @vitest-environment jsdom
import { act } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Bridge } from '../../bridge/page';
import type { CaptureSource } from '../../bridge/records/recording';
import { I18nProvider } from '../locales/i18n';
import HudWindow from './HudWindow';
import { showMessage } from './messages';
import type { RecordingController } from './recording/recordingController';
import type { RecordingPhase, RecordingState } from './recording/recordingState';

/**
 * Vitest lifts vi.mock above the imports, so what its factory uses must be lifted as well. The
 * holder stays the same object while each test puts its own recorder into it.
 */
const recorder = vi.hoisted(() => ({ current: {} as RecordingController }));
// React looks at its first import whether there are such events.
vi.hoisted(() => vi.stubGlobal('AnimationEvent', Event));
vi.mock('./recording/useRecordingController', () => ({
  // Looks up the recorder at each call, and so finds the one openLaunchBar has just set.
  useRecordingController: () => recorder.current,
}));

const screenSource: CaptureSource = { id: 'screen:1:0', name: 'Left display' };
let root: Root;
/**
 * The listener the window registers with the bridge; calling it acts as a choice made in another
 * window.
 */
let chooseElsewhere: (source: CaptureSource) => void;
let ignoresMouse: boolean[];

async function openLaunchBar(platform: NodeJS.Platform, phase: RecordingPhase = { name: 'idle' }) {
  recorder.current = {
    store: createStore<RecordingState>(() => ({
      phase,
      webcamPreviewSuspended: false,
      choices: { microphoneEnabled: false, systemAudioEnabled: false, webcamEnabled: false },
      countdownDelay: 3,
    })),
    toggleRecording: vi.fn(),
    pauseRecording: vi.fn(),
    resumeRecording: vi.fn(),
    cancelRecording: vi.fn(),
    changeChoices: vi.fn(),
    setCountdownDelay: vi.fn(),
    connect: () => () => {},
  };
  // Linux stands for the platforms where the window can't let the mouse through.
  const passesMouse = platform !== 'linux';
  const bridge: Partial<Bridge> = {
    getPlatform: async () => platform,
    getHudOverlayMousePassthroughSupported: async () => ({ success: true, supported: passesMouse }),
    getSelectedSource: async () => null,
    getSources: async () => [screenSource, { id: 'window:7:0', name: 'Notes' }],
    selectSource: vi.fn(async (source: CaptureSource) => source),
    showSourceHighlight: async () => ({ success: true }),
    onSelectedSourceChanged(listener) {
      chooseElsewhere = listener;
      return () => {};
    },
    // Keeps the requests in order, so the last entry tells whether the window ignores the mouse
    // now.
    hudOverlaySetIgnoreMouse: (ignore) => void ignoresMouse.push(ignore),
  };
  globalThis.quillaryBridge = bridge;
  const container = document.body.appendChild(document.createElement('div'));
  root = createRoot(container);
  // An async act also lets the answers of the bridge arrive and be rendered before the test goes
  // on.
  await act(async () => {
    root.render(
      <I18nProvider>
        <HudWindow />
      </I18nProvider>,
    );
  });
  // The same object the window uses, so a test can still replace a method after mounting.
  return bridge;
}

/**
 * Changes the phase as the recorder would; the spies do nothing to the store by themselves.
 */
const enter = (phase: RecordingPhase) =>
  act(async () => recorder.current.store.setState({ phase }));
/** What the recorders themselves do doesn't matter here. */
const recording = { startedAt: 0 } as Extract<RecordingPhase, { name: 'recording' }>['recording'];
const running: RecordingPhase = { name: 'recording', recording, isPaused: false };
const countingDown = { name: 'starting', isCaptureOpen: false } as const;

/**
 * Takes the first button in the whole document whose label starts with the name or whose text
 * contains it, and gives undefined if there is none.
 */
const button = (name: string) =>
  [...document.querySelectorAll('button')].find(
    ({ ariaLabel, textContent }) => ariaLabel?.startsWith(name) || textContent?.includes(name),
  );
const click = (name: string) => act(async () => button(name)!.click());

beforeEach(() => {
  ignoresMouse = [];
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  // jsdom has no ResizeObserver, so an idle one takes its place.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      unobserve() {}
      disconnect() {}
    },
  );
});

afterEach(async () => {
  // Unmounting comes first, so that effects clean up while the bridge and the stubs are still
  // there.
  await act(async () => root.unmount());
  document.body.replaceChildren();
  globalThis.quillaryBridge = undefined;
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('record asks for a source first, and starts once one is chosen', async () => {
  const bridge = await openLaunchBar('darwin');
  await click('Record');
  expect(recorder.current.toggleRecording).not.toHaveBeenCalled();
  // The window has to take the mouse while the list is open.
  expect(ignoresMouse.at(-1)).toBe(false);

  await click('Left display');
  expect(bridge.selectSource).toHaveBeenCalledWith(expect.objectContaining(screenSource));
  // Notes is only an entry of the list, so its absence shows that the list has closed.
  expect(button('Notes')).toBeUndefined();
  await click('Record');
  expect(recorder.current.toggleRecording).toHaveBeenCalledOnce();
});

test('a source list stays open when its choice fails', async () => {
  const bridge = await openLaunchBar('darwin');
  bridge.selectSource = async () => {
    throw new Error('gone');
  };
  await click('Record');
  await click('Notes');
  expect(button('Notes')).toBeDefined();
});

test('on Linux record starts without a choice, and the source can still be chosen', async () => {
  await openLaunchBar('linux');
  expect(button('Screen')).toBeDefined();
  await click('Record');
  expect(recorder.current.toggleRecording).toHaveBeenCalledOnce();
});

test('the bar follows a source that is chosen in another window', async () => {
  await openLaunchBar('darwin');
  await act(async () => chooseElsewhere({ id: 'window:7:0', name: 'Notes' }));
  // No list has been opened here, so this is the bar itself showing the chosen name.
  expect(button('Notes')).toBeDefined();
  await click('Record');
  expect(recorder.current.toggleRecording).toHaveBeenCalledOnce();
});

test('opening one menu closes the other, and another window all of them', async () => {
  await openLaunchBar('linux');
  await click('Countdown delay');
  expect(button('No delay')).toBeDefined();
  await click('More');
  expect(button('No delay')).toBeUndefined();
  expect(button('Deutsch')).toBeDefined();
  // The first blur comes while the document still has focus and must close nothing; only the
  // second one means another window.
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  const blur = () =>
    act(async () => {
      window.dispatchEvent(new Event('blur'));
      // Leaves time for a reaction that comes later than the event itself.
      await sleep(100);
    });
  await blur();
  expect(button('Deutsch')).toBeDefined();
  hasFocus.mockReturnValue(false);
  await blur();
  expect(button('Deutsch')).toBeUndefined();
});

test('Escape closes a menu, and only then the message under it', async () => {
  await openLaunchBar('linux');
  await act(async () => void showMessage('The disk is full'));
  await click('Countdown');
  const isOpen = (text: string) => document.body.textContent!.includes(text);
  const pressEscape = () =>
    act(async () => {
      const press = { key: 'Escape', bubbles: true, cancelable: true };
      // Sent from the focused element and bubbling, as a real key press is, so that the handlers
      // on its way run in their usual order.
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', press));
    });
  await pressEscape();
  expect([isOpen('No delay'), isOpen('The disk is full')]).toEqual([false, true]);
  await pressEscape();
  expect(isOpen('The disk is full')).toBe(false);
});

test('source and sound can be chosen until they wait to be recorded, but not Record', async () => {
  await openLaunchBar('linux', countingDown);
  expect(button('Record')!.ariaDisabled).toBe('true');
  // A button that isn't found gives undefined and fails both comparisons.
  const areLocked = () => ['Screen', 'Enable microphone'].map((name) => button(name)?.disabled);
  expect(areLocked()).toEqual([false, false]);
  await enter({ ...countingDown, isCaptureOpen: true });
  expect(areLocked()).toEqual([true, true]);
});

test('the time of a recording stands still while it is paused', async () => {
  vi.useFakeTimers();
  await openLaunchBar('linux', running);
  const wait = (seconds: number) => act(async () => vi.advanceTimersByTime(seconds * 1000));
  const time = () => document.querySelector('time')?.textContent;
  await wait(7);
  expect(time()).toBe('00:07');
  await enter({ ...running, isPaused: true });
  await wait(30);
  expect(time()).toBe('00:07');
  await enter(running);
  await wait(6000);
  // 7 + 6000 seconds are 100 minutes and 7 seconds: the 30 paused seconds don't count, and the
  // minutes run on past 59.
  expect(time()).toBe('100:07');
});

/** The old controls have left. */
const changeFace = () =>
  act(async () => {
    // jsdom plays no CSS animations, so the end of this one has to be announced by hand.
    const leaving = button('Hide')!.closest('.animate-face-out')!;
    leaving.dispatchEvent(new Event('animationend', { bubbles: true }));
  });

test('the controls of a recording come once those before it have left', async () => {
  await openLaunchBar('linux');
  await enter(running);
  // The phase has changed, but the old controls are still leaving and the new ones aren't there
  // yet.
  expect([button('Record'), button('Stop')]).toEqual([expect.anything(), undefined]);
  await changeFace();
  expect([button('Record'), button('Stop')]).toEqual([undefined, expect.anything()]);
});

test('a double click that throws a recording away presses nothing that takes its place', async () => {
  const bridge = await openLaunchBar('linux', running);
  bridge.hudOverlayClose = vi.fn();
  // The detail of a click is its place in a series: 1 for a single click, 2 for the second half of
  // a double click.
  const press = (name: string, detail: number) =>
    act(async () => {
      button(name)!.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
    });
  await press('Throw away', 1);
  expect(recorder.current.cancelRecording).toHaveBeenCalledOnce();
  // The fake cancelRecording changes no state, so the test makes the step to idle itself.
  await enter({ name: 'idle' });
  await changeFace();
  // This second half lands on a button that wasn't there for the first and must do nothing; the
  // fresh click after it works.
  await press('Close App', 2);
  expect(bridge.hudOverlayClose).not.toHaveBeenCalled();
  await press('Close App', 1);
  expect(bridge.hudOverlayClose).toHaveBeenCalledOnce();
});
