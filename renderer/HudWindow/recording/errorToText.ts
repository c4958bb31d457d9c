import type { MessageKeyUnder } from '../../locales/i18n';
import { say } from '../../locales/say';

/** Failures that the desktop layer and the browser have names for; what they say of them is English. */
const known: Record<string, MessageKeyUnder<'launch.permissions'>> = {
  SourceGoneError: 'sourceGone',
  NoPortalError: 'noPortal',
  NoWindowsError: 'noWindows',
  NoPictureSentError: 'noPictureSent',
  NotFoundError: 'deviceMissing',
  NotReadableError: 'deviceBusy',
};

/** What a user can be told of any failure. */
export function errorToText(error: unknown): string {
  const unknownError = say('launch.permissions.unexpectedError');
  if (error instanceof Error) {
    const name = known[error.name];
    return name ? say(`launch.permissions.${name}`) : error.message || unknownError;
  }
  if (typeof error === 'string') return error.trim() ? error : unknownError;
  if (typeof error !== 'object' || error === null) return unknownError;
  const text = JSON.stringify(error);
  if (text && text !== '{}') return text;
  return String(error) === '[object Object]' ? unknownError : String(error);
}
