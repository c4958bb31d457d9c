/** What of a press decides about shortcuts. */
export type Keystroke = Pick<
  KeyboardEvent,
  'key' | 'code' | 'ctrlKey' | 'altKey' | 'metaKey' | 'shiftKey'
> &
  Partial<Pick<KeyboardEvent, 'keyCode'>>;

/** Marks, too: Indian and Thai keyboards have vowel signs on half of their keys. */
const isOfOtherScript = (key: string) =>
  /^[\p{L}\p{M}\p{Nd}]/u.test(key) && !/^[\p{Script=Latin}\d]/u.test(key);

/** The keys of a Latin keyboard that shortcuts name by a sign. */
const signs: Readonly<Record<string, string>> = { Minus: '-', Equal: '=' };

const readLatinKey = (code: string) => /^(?:Key|Digit)(.)$/.exec(code)?.[1] ?? signs[code];

/**
 * Hebrew, Thai and Arabic keyboards have punctuation on some letter keys. The browser still counts such
 * a key as the letter. Without Ctrl that tells nothing: it also does so for "@" on a German Q.
 */
const isLetterKey = ({ key, code, keyCode, ctrlKey, metaKey }: Keystroke) =>
  (ctrlKey || metaKey) &&
  /^[^\p{L}]$/u.test(key) &&
  keyCode !== undefined &&
  code === `Key${String.fromCharCode(keyCode)}`;

/** French and Czech keyboards have letters on digit keys, and no other key for Ctrl+0. */
const isDigitKey = ({ key, code, ctrlKey, metaKey }: Keystroke) =>
  (ctrlKey || metaKey) && /^\p{L}$/u.test(key) && code.startsWith('Digit');

/**
 * The key of a press in lower case, as shortcuts name it. On a keyboard of another script it is the one
 * that a Latin keyboard has in the same place: Ctrl+C still copies there.
 */
export function readKey(press: Keystroke): string {
  const { key, code } = press;
  const isLatin = !isOfOtherScript(key) && !isLetterKey(press) && !isDigitKey(press);
  const latin = isLatin ? undefined : readLatinKey(code);
  return (latin ?? key).toLowerCase();
}
