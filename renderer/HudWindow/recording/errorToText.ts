import type { MessageKeyUnder } from '../../locales/i18n';
import { say } from '../../locales/say';

/**
 * Texts for failures of the desktop layer and the browser, by the failure's name. Their own
 * messages are English.
 */
const known: Record<string, MessageKeyUnder<'launch.permissions'>> = {
  SourceGoneError: 'sourceGone',
  NoPortalError: 'noPortal',
  NoWindowsError: 'noWindows',
  NoPictureSentError: 'noPictureSent',
  NotFoundError: 'deviceMissing',
  NotReadableError: 'deviceBusy',
};

/** Describes any failure for the user. */
export function errorToText(
  error: unknown,
  unknownError = say('launch.permissions.unexpectedError'),
): string {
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
