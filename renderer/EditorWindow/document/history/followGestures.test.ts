// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test } from 'vitest';
import { DEFAULT_EDITOR_PREFERENCES } from '../editorPreferences';
import { createEditorStores, type EditorStores } from '../editorStores';
import { createEditorHistory, type EditorHistory } from './editorHistory';
import { followGestures } from './followGestures';

let timeline: EditorStores['timeline'];
let history: EditorHistory;
let stop: () => void;

beforeEach(() => {
  const stores = createEditorStores(DEFAULT_EDITOR_PREFERENCES);
  timeline = stores.timeline;
  history = createEditorHistory(stores);
  // The listeners sit on the shared window, so each test has to remove its own afterwards.
  // Otherwise the gestures of the next test would reach the old history as well.
  stop = followGestures(history);
});
afterEach(() => stop());

/**
 * A release ends its gesture through a zero timeout. This one is queued later, so it resolves when
 * that gesture is over.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));
const setEnd = (endMs: number) =>
  timeline.getState().setClipRegions([{ id: 'clip-1', startMs: 0, endMs, speed: 1 }]);
const readEnd = () => timeline.getState().clipRegions[0]?.endMs;

test('a press that comes right after a release starts a step of its own', async () => {
  const dragTo = (endMs: number) => {
    window.dispatchEvent(new Event('pointerdown'));
    setEnd(endMs);
    window.dispatchEvent(new Event('pointerup'));
  };
  // Nothing waits between the two drags. The second press finds the end of the first still on its
  // timer, and has to finish that step itself.
  dragTo(1000);
  dragTo(2000);
  await settle();
  history.handleUndo();
  expect(readEnd()).toBe(1000);
});

test('a held key makes one step, also when others are pressed, and another press makes the next', async () => {
  const key = (type: string, code: string, repeat = false) =>
    window.dispatchEvent(new KeyboardEvent(type, { code, repeat }));
  const hold = async (ends: number[]) => {
    for (const [index, endMs] of ends.entries()) {
      // Index 0 is the press, and the later ones are repeats, which don't begin a gesture.
      key('keydown', 'ArrowRight', index > 0);
      setEnd(endMs);
      // The gesture holds the code ArrowRight, so releasing KeyX doesn't end it.
      key('keyup', 'KeyX');
      await settle();
    }
    key('keyup', 'ArrowRight');
    await settle();
  };
  await hold([1, 2, 3]);
  await hold([4, 5, 6]);
  history.handleUndo();
  expect(readEnd()).toBe(3);
  history.handleUndo();
  expect(readEnd()).toBeUndefined();
});

test('a field takes over what was typed before a press elsewhere can remove it', () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  field.addEventListener('blur', () => setEnd(Number(field.value)));
  // Added after the listeners of `followGestures` and without capture, so the field is removed
  // only once `press` has run.
  window.addEventListener('pointerdown', () => field.remove(), { once: true });
  field.focus();
  field.value = '700';
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  expect(readEnd()).toBe(700);
});

test('what is typed into a field until it is left is one step', async () => {
  const type = async (endMs: number) => {
    window.dispatchEvent(new Event('beforeinput'));
    setEnd(endMs);
    await settle();
  };
  for (const endMs of [1, 12, 123]) await type(endMs);
  // Leaving the field ends the step at once, without a timer. The undos therefore go from 4 to
  // 123, and then to no clip at all.
  window.dispatchEvent(new Event('focusout'));
  await type(4);
  history.handleUndo();
  expect(readEnd()).toBe(123);
  history.handleUndo();
  expect(readEnd()).toBeUndefined();
});
