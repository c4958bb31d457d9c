/*
 * Joins the groups of service calls into one flat object over a single connection. Scripts and
 * articles share one `payOnce`, and voices and studio calls share one clock.
 */
import { createAccountCalls } from './accountCalls';
import { createArticleCalls } from './articleCalls';
import type { ServiceConnection } from './connection';
import { createDownloads } from './downloads';
import { createLiveTranscriptionCalls } from './liveTranscription';
import type { PayOnce } from './payOnce';
import { createScriptCalls } from './scriptCalls';
import { createStudioCalls } from './studioCalls';
import { createVoices } from './voices';

export type CloudServices = ReturnType<typeof createCloudServices>;

/** All that the service does for a signed-in user; every call fails with a `QuillaryApiError`. */
export function createCloudServices(
  connection: ServiceConnection,
  payOnce: PayOnce,
  now: () => number = Date.now,
) {
  // The groups' method names must differ, because a later spread silently replaces an earlier
  // method of the same name.
  return {
    ...createAccountCalls(connection),
    ...createVoices(connection, now),
    ...createScriptCalls(connection.api, payOnce),
    ...createArticleCalls(connection, payOnce),
    ...createStudioCalls(connection, now),
    ...createDownloads(connection),
    ...createLiveTranscriptionCalls(connection.api),
  };
}
