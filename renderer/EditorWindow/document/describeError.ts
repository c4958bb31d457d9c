import { say } from '../../locales/say';
/** A failure in words for the user. */
export function describeError(error: unknown): string {
  if (error instanceof Error) return error.message;
  return typeof error === 'string'
    ? error.replace(/^error:\s*/i, '')
    : say('editor.messages.somethingWrong');
}

/** The first line of a text that says something; the whole text when none does. */
export function firstNonEmptyLine(text: string): string {
  return (
    text
      .split(/\r?\n/)
      .map((line) => line.trim())
      .find(Boolean) ?? text
  );
}
