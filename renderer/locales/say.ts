import { en } from './en';
import type { Messages, Translate } from './messages';
import { translateMessage } from './translateMessage';

/** A page speaks one language at a time. */
let spoken: Messages = en;

export function speak(messages: Messages): void {
  spoken = messages;
}

/**
 * Texts for what is told once, such as a notice. What stays on the screen asks `useI18n`, which draws
 * it anew when the language changes.
 */
export const say: Translate = (key, values) => translateMessage(spoken, key, values);
