import { errorMessage } from '../../../bridge/errorMessage';

const MISSING = 'The file can’t be opened. It may have been moved or deleted.';

export const createMissingMediaError = () => new Error(MISSING);

/** Failures come from other threads as text, and with more around it. */
export const isMissingMedia = (error: unknown) => errorMessage(error).includes(MISSING);
