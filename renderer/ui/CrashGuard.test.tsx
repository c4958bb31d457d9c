// @vitest-environment jsdom
import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { CrashGuard } from './CrashGuard';

/**
 * Read during rendering, so changing it shows nothing until something renders `Fragile` again.
 */
let isBroken = true;

function Fragile() {
  if (isBroken) throw new Error('broken');
  return 'whole';
}

test('what fails is replaced until it is tried again, and its neighbours stay', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  // React logs errors that a boundary catches, which would clutter the output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let goOn = () => {};
  const root = createRoot(document.body);
  const show = (content: string, part: ReactNode) =>
    act(async () =>
      root.render(
        <>
          {'neighbour, '}
          <CrashGuard
            content={content}
            renderCrash={(again) => {
              // Kept so that the test can call it later, as a button in the replacement would.
              goOn = again;
              return 'crashed';
            }}
          >
            {part}
          </CrashGuard>
        </>,
      ),
    );
  await show('fragile', <Fragile />);
  expect(document.body.textContent).toBe('neighbour, crashed');
  // Only the changed name clears the failure here; `goOn` isn't called.
  await show('solid', 'solid');
  expect(document.body.textContent).toBe('neighbour, solid');
  await show('fragile', <Fragile />);
  // Has to precede `goOn`, or the retry would fail again.
  isBroken = false;
  await act(async () => goOn());
  expect(document.body.textContent).toBe('neighbour, whole');
  await act(async () => root.unmount());
});
