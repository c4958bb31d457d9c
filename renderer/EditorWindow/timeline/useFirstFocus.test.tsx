// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import type { Timeline } from './createTimeline';
import { useFirstFocus } from './useFirstFocus';

const findButton = (name: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!;

const timeline = {
  controls: { focus: () => findButton('timeline').focus() },
} as unknown as Timeline;

function Page({ isEmpty }: { isEmpty: boolean }) {
  useFirstFocus(timeline, isEmpty);
  return (
    <>
      <button type="button">menu</button>
      {!isEmpty && <button type="button">timeline</button>}
    </>
  );
}

test('the timeline takes the focus when it appears, unless the user has gone elsewhere by then', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const root = createRoot(document.body);
  const show = (isEmpty: boolean) => act(async () => root.render(<Page isEmpty={isEmpty} />));

  await show(true);
  // What opened the document still has the focus.
  findButton('menu').focus();
  await show(false);
  expect(document.activeElement?.textContent).toBe('timeline');

  await show(true);
  findButton('menu').dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
  findButton('menu').focus();
  await show(false);
  expect(document.activeElement?.textContent).toBe('menu');

  await show(true);
  findButton('menu').blur();
  window.dispatchEvent(new MouseEvent('pointerdown'));
  await show(false);
  expect(document.activeElement?.textContent).toBe('timeline');
  await act(async () => root.unmount());
});
