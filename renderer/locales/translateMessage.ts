import type { MessageKey, Messages, MessageValues } from './messages';

function fillPlaceholders(text: string, values: MessageValues): string {
  return text.replace(/\{\{\s*(\w+)\s*\}\}/g, (_, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : '',
  );
}

export function translateMessage(
  messages: Messages,
  key: MessageKey,
  values?: MessageValues,
): string {
  // The type of the keys promises that a text stands at the end of the path.
  const text = key
    .split('.')
    .reduce<unknown>((texts, name) => (texts as Record<string, unknown>)[name], messages) as string;
  return values ? fillPlaceholders(text, values) : text;
}
