import { isTextField } from '../document/textFields';

/** After this time without a key press, the user has stopped typing. */
const PAUSE_MS = 2000;

/**
 * Settles as soon as the user isn't typing: when no text field has the focus, when the user leaves
 * the field, or after a pause.
 */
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
