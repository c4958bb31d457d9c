// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { Toaster, toast } from './toasts';

test('a toast that is taken back at once goes also where pictures come before timers', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  // Runs frames as microtasks, which come before every timer, so a dismissal by setTimeout is
  // later than the frame.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => queueMicrotask(draw));
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => act(() => root.unmount()));
  await act(async () => root.render(<Toaster label="Notifications" closeLabel="Close" />));
  // Both texts contain "Delete", so this turns false only once neither toast is left.
  const isShown = () => document.body.textContent.includes('Delete');
  await act(async () => toast.info('Delete?', { id: 'question' }));
  await vi.waitFor(() => expect(isShown()).toBe(true));
  await act(async () => {
    // The first toast is already on show here, while the second is taken back in the tick that
    // announces it.
    toast.dismiss('question');
    toast.info('Delete it?', { id: 'next' });
    toast.dismiss('next');
  });
  await vi.waitFor(() => expect(isShown()).toBe(false));
});
