import { say } from '../../locales/say';
/** What a user can be told of any failure. */
export function errorToText(error: unknown): string {
  const unknownError = say('launch.permissions.unexpectedError');
  if (error instanceof Error) return error.message || unknownError;
  if (typeof error === 'string') return error.trim() ? error : unknownError;
  if (typeof error !== 'object' || error === null) return unknownError;
  const text = JSON.stringify(error);
  if (text && text !== '{}') return text;
  return String(error) === '[object Object]' ? unknownError : String(error);
}
