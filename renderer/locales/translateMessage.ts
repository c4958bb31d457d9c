/*
 * Looks up a text by its dotted key, falls back to English where the language lacks it, and fills
 * in the values.
 */
import { keepMarksWithWords } from '../../bridge/keepMarksWithWords';
import { en } from './en';
import type { MessageKey, MessageValues, Translation } from './messages';

function fillPlaceholders(text: string, values: MessageValues): string {
  return text.replace(/\{\{\s*(\w+)\s*\}\}/g, (_, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : '',
  );
}

/**
 * A missing group yields undefined instead of throwing, which lets the English text step in.
 */
const find = (texts: Translation, key: MessageKey) =>
  key
    .split('.')
    .reduce<unknown>((group, name) => (group as Record<string, unknown>)?.[name], texts);

export function translateMessage(
  texts: Translation,
  key: MessageKey,
  values?: MessageValues,
): string {
  // The type of the keys promises that English has them all.
  const text = keepMarksWithWords((find(texts, key) ?? find(en, key)) as string);
  // Without values, placeholders stay in the text as written.
  return values ? fillPlaceholders(text, values) : text;
}
