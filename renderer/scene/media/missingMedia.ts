import { errorMessage } from '../../../bridge/errorMessage';

const MISSING = 'The file can’t be opened. It may have been moved or deleted.';

export const createMissingMediaError = () => new Error(MISSING);

/** Failures come from other threads as text, and with more around it. */
export function isMissingMedia(error: unknown): boolean {
  const message = errorMessage(error);
  // Browsers say only the latter when a file disappears while they read it.
  return message.includes(MISSING) || message.includes('Failed to fetch');
}
