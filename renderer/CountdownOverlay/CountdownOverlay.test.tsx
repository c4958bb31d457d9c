// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import CountdownOverlay from './CountdownOverlay';

test('the countdown shows the newest seconds, and Escape or a click cancels it', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  let answerRead = (_reply: { success: true; seconds: number }) => {};
  let tick = (_seconds: number) => {};
  const cancelCountdown = vi.fn(async () => ({ success: true as const }));
  globalThis.quillaryBridge = {
    cancelCountdown,
    // The read stays open until the test calls `answerRead`, so that a tick can overtake it.
    getActiveCountdown: () => new Promise((resolve) => (answerRead = resolve)),
    onCountdownTick(listener) {
      tick = listener;
      return () => {};
    },
  };
  const container = document.body.appendChild(document.createElement('div'));
  await act(async () => createRoot(container).render(<CountdownOverlay />));
  // With neither a tick nor an answer the seconds are null, and nothing is drawn.
  expect(container.textContent).toBe('');

  await act(async () => tick(2));
  // The late 3 must not replace the 2 of the tick, because the read only fills an empty state.
  await act(async () => answerRead({ success: true, seconds: 3 }));
  expect(container.textContent).toBe('2');

  // The key goes to `window`, where the component listens. Key and click cancel once each, which
  // makes two calls.
  window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }));
  container.querySelector('button')!.click();
  expect(cancelCountdown).toHaveBeenCalledTimes(2);
});
