import type { MessageKeyUnder } from '../../locales/i18n';
import { say } from '../../locales/say';

/** Texts for failures that a user can do something about, by the system's code or the browser's name. */
const known: Record<string, MessageKeyUnder<'launch.storage'>> = {
  ENOSPC: 'full',
  EDQUOT: 'full',
  QuotaExceededError: 'full',
  EACCES: 'refused',
  EPERM: 'refused',
  EROFS: 'refused',
  ENOENT: 'missing',
  ENOTDIR: 'missing',
  EEXIST: 'missing',
  EHOSTDOWN: 'away',
  EIO: 'broken',
  'signal SIG': 'encoderEnded',
};

/** Why a recording can't be written, in words. */
export function describeStorageFailure(failure: string): string {
  const code = Object.keys(known).find((name) => failure.includes(name));
  return code ? say(`launch.storage.${known[code]!}`) : failure;
}
