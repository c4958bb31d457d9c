import { isTextField } from '../document/textFields';

/** Who types pauses now and then, but hardly for so long. */
const PAUSE_MS = 2000;

/** Settles at once unless someone types in a text field: then when they have left it, or rest. */
export function typingEnds(): Promise<void> {
  if (!isTextField(document.activeElement)) return Promise.resolve();
  return new Promise((resolve) => {
    const listening = new AbortController();
    const end = () => {
      clearTimeout(timer);
      listening.abort();
      resolve();
    };
    let timer = setTimeout(end, PAUSE_MS);
    const options = { capture: true, signal: listening.signal };
    const goOn = () => {
      clearTimeout(timer);
      timer = setTimeout(end, PAUSE_MS);
    };
    document.addEventListener('keydown', goOn, options);
    document.addEventListener(
      'focusout',
      ({ relatedTarget }) => {
        if (!isTextField(relatedTarget)) end();
      },
      options,
    );
  });
}
