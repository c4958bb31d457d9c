// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { I18nProvider } from '../../locales/i18n';
import { TooltipProvider } from '../../ui/Tooltip';
import { AskForm } from './AskForm';
import { createArticleDesk } from './createArticleDesk';

test('the next wish can be typed while the service works on the one before', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => act(async () => root.unmount()));
  // The store is that of a real desk, but `ask` is replaced below, so nothing in the store changes
  // and the test alone decides when a wish is answered.
  const { state } = createArticleDesk('s', {
    account: { state: { getState: () => ({ account: {} }) } },
  } as never);
  let answer = (_isDone: boolean) => {};
  const ask = () => new Promise<boolean>((resolve) => (answer = resolve));
  await act(async () =>
    root.render(
      <I18nProvider>
        <TooltipProvider>
          <AskForm desk={{ state, ask }} />
        </TooltipProvider>
      </I18nProvider>,
    ),
  );
  const field = document.querySelector('input')!;
  const type = (text: string) =>
    act(async () => {
      // React puts its own `value` setter on the element to track changes. Setting the text
      // through the prototype goes around it; otherwise React would see no difference at the
      // `input` event and wouldn't call `onChange`.
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  const send = () => act(async () => document.querySelector('button')!.click());

  await type('Make it shorter');
  await send();
  await type('Then add a part');
  await act(async () => answer(true));
  // The answer belongs to `Make it shorter`, which is no longer in the field, so the newer text
  // stays.
  expect(field.value).toBe('Then add a part');
  await send();
  await act(async () => answer(false));
  // A wish that failed stays in the field and can be sent again.
  expect(field.value).toBe('Then add a part');
  await send();
  await act(async () => answer(true));
  expect(field.value).toBe('');
});
