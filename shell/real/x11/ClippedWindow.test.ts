import { expect, test, vi } from 'vitest';
import { ClippedWindow } from './ClippedWindow';
import type { XEvent } from './connection';

const [root, frame, inner, firstOwn] = [1, 50, 60, 100];

/** An X server that only notes what it is told. */
function createServer() {
  const listeners = new Map<number, Set<(event: XEvent) => void>>();
  let lastId = firstOwn;
  const tell = vi.fn();
  const x11 = {
    ...{ root, tell, transparentVisual: null },
    newId: () => ++lastId,
    atom: () => 0,
    // Numbers from firstOwn up count as this program's: 100 and 101 match, 50 and 101 don't.
    haveSameMaker: (one: number, other: number) => one >= firstOwn === other >= firstOwn,
    getNumbers: async () => [],
    onWindowEvent(id: number, listener: (event: XEvent) => void) {
      const own = listeners.get(id) ?? new Set();
      listeners.set(id, own.add(listener));
      return () => void own.delete(listener);
    },
    ...{ selectEvents() {}, setNumbers() {}, setText() {}, sendToWindowManager() {} },
  };
  /** Answers what is done with the browser's window then. */
  const happen = (name: string, fields: object) => {
    // Forgets earlier requests, those of the constructor included, so the answer holds only what
    // this event caused.
    tell.mockClear();
    const event = { name, type: 0, wid: inner, rawData: Buffer.from([22]), ...fields };
    for (const listener of listeners.get(inner) ?? []) listener(event);
    return tell.mock.calls.filter(([, id]) => id === inner).map(([request]) => request);
  };
  return { x11, happen };
}

test('the browser’s window is taken back from a window manager, until it is closed', () => {
  const { x11, happen } = createServer();
  const bounds = { x: 30, y: 40, width: 500, height: 300 };
  const parts = { x11, shape: null, scaleFactor: 1, focusHistory: {}, holder: firstOwn };
  const habits = {
    ...{ knowsShapes: true, centresWindows: false },
    compositor: { render: null, onChanged: () => () => {} },
  };
  const window = new ClippedWindow(inner, parts as never, { bounds }, {} as never, habits as never);
  // With a scale of 1 and no compositor drawing, there is no extra room, so the right place inside
  // is 0, 0 at full size.
  const inPlace = { ...bounds, x: 0, y: 0 };
  expect(happen('ReparentNotify', { parent: firstOwn })).toEqual([]);
  expect(happen('ConfigureNotify', inPlace)).toEqual([]);
  // Neither number is one of the program's own, so both count as taken away.
  for (const parent of [root, frame])
    expect(happen('ReparentNotify', { parent })).toContain('ReparentWindow');
  for (const change of [{ x: 9 }, { width: 9 }])
    expect(happen('ConfigureNotify', { ...inPlace, ...change })).toContain('ConfigureWindow');

  // The next browser may give its number to another window.
  window.forget();
  // The same change of width brought a ConfigureWindow above; now no listener is left to answer
  // it.
  expect(happen('ConfigureNotify', { ...inPlace, width: 9 })).toEqual([]);
});
