const isOfOtherScript = (key: string) => /\p{L}/u.test(key) && !/\p{Script=Latin}/u.test(key);

/**
 * The key of a press in lower case, as shortcuts name it. On a keyboard that writes Cyrillic, Greek or
 * Hebrew a letter counts as the Latin one on the same key: Ctrl+C still copies there.
 */
export function readKey({ key, code }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const letter = isOfOtherScript(key) ? /^Key([A-Z])$/.exec(code)?.[1] : undefined;
  return (letter ?? key).toLowerCase();
}
