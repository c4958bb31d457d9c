import { type MessageKey, type MessageValues, useI18n } from './i18n';

/**
 * For texts that are handed on and stay on the page, such as those of a question. One from `say` would
 * keep its language when the user chooses another.
 */
export function Translated({ text, values }: { text: MessageKey; values?: MessageValues }) {
  return useI18n().t(text, values);
}
