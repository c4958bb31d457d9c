import type { CloudError } from '../../bridge/records/cloud';
import { say } from '../locales/say';

function describeMissingCredits(details: CloudError['details'] | undefined): string {
  const required = Number(details?.required) || 0;
  const available = Number(details?.available) || 0;
  return required > 0
    ? say('cloud.errors.creditsMissing', { required, available })
    : say('cloud.errors.creditsUsedUp');
}

/** The service may say what its limit is. */
function describeLimit(reason: string): string {
  const sentence = reason.replace(/[^.!?。]$/, '$&.');
  return `${sentence || say('cloud.errors.planUsedUp')} ${say('cloud.errors.planAdvice')}`;
}

/** Why a call has failed, in the user's words; the fallback is for an error that gives no reason. */
export function describeCloudError(
  { code, message, details }: Pick<CloudError, 'code' | 'message'> & Partial<CloudError>,
  fallback?: string,
): string {
  switch (code) {
    case 'CREDIT_INSUFFICIENT':
      return describeMissingCredits(details);
    case 'QUOTA_EXCEEDED':
      return describeLimit(message);
    case 'UNAUTHORIZED':
      return say('cloud.errors.sessionEnded');
    case 'NETWORK':
      return say('cloud.errors.unreachable');
    default:
      return message || fallback || say('cloud.errors.unknown');
  }
}
