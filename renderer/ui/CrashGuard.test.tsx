// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { CrashGuard } from './CrashGuard';

let isBroken = true;

function Fragile() {
  if (isBroken) throw new Error('broken');
  return 'whole';
}

test('what fails is replaced until it is tried again, and its neighbours stay', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let goOn = () => {};
  const root = createRoot(document.body);
  await act(async () =>
    root.render(
      <>
        {'neighbour, '}
        <CrashGuard
          renderCrash={(again) => {
            goOn = again;
            return 'crashed';
          }}
        >
          <Fragile />
        </CrashGuard>
      </>,
    ),
  );
  expect(document.body.textContent).toBe('neighbour, crashed');
  isBroken = false;
  await act(async () => goOn());
  expect(document.body.textContent).toBe('neighbour, whole');
  await act(async () => root.unmount());
});
