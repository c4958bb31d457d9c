import { errorMessage } from '../../../bridge/errorMessage';
import { describeExportFailure } from '../../../bridge/exportFailures';

export const createMissingMediaError = () => new Error(describeExportFailure('missingMedia'));

/** Failures come from other threads as text, and with more around it. */
export const isMissingMedia = (error: unknown) =>
  errorMessage(error).includes(describeExportFailure('missingMedia'));
