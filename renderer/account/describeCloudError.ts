import type { CloudError } from '../../bridge/records/cloud';
import { say } from '../locales/say';

function describeMissingCredits(details: CloudError['details'] | undefined): string {
  const required = Number(details?.required) || 0;
  const available = Number(details?.available) || 0;
  return required > 0
    ? say('cloud.errors.creditsMissing', { required, available })
    : say('cloud.errors.creditsUsedUp');
}

/** Why a call has failed, in the user's words; the fallback is for an error that gives no reason. */
export function describeCloudError(
  { code, message, details }: Pick<CloudError, 'code' | 'message'> & Partial<CloudError>,
  fallback?: string,
): string {
  switch (code) {
    case 'CREDIT_INSUFFICIENT':
      return describeMissingCredits(details);
    case 'UNAUTHORIZED':
      return say('cloud.errors.sessionEnded');
    case 'NETWORK':
      return say('cloud.errors.unreachable');
    default:
      return message || fallback || say('cloud.errors.unknown');
  }
}
