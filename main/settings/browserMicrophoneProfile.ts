/*
 * Turns an environment variable into one of the known microphone profiles and hands back the
 * requested text beside it, so that a value nobody recognised still shows.
 */
import type {
  BrowserMicrophoneProfile,
  BrowserMicrophoneProfileConfig,
} from '../../bridge/records/settings';
import type { Environment } from '../../shell';

const profiles: readonly string[] = [
  'processed',
  'no-agc',
  'no-echo',
  'no-noise-suppression',
  'raw',
] satisfies BrowserMicrophoneProfile[];

/** How much the browser may process the microphone's sound, for tests of the recording itself. */
export function getBrowserMicrophoneProfileConfig(
  env: Environment,
): BrowserMicrophoneProfileConfig {
  const requested = env.QUILLARY_BROWSER_MIC_PROFILE?.trim() || null;
  // Only the comparison ignores case: ' RAW ' picks 'raw' but is reported as 'RAW'.
  const profile = requested?.toLowerCase() ?? '';
  return {
    browserMicrophoneProfile: profiles.includes(profile)
      ? (profile as BrowserMicrophoneProfile)
      : 'processed',
    requestedBrowserMicrophoneProfile: requested,
  };
}
