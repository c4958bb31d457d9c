/*
 * Asks the service for a token and a socket address, on behalf of the signed-in user, and gives
 * back both or fails.
 */
import { randomUUID } from 'node:crypto';
import type { LiveTranscriptionToken } from '../../../bridge/records/cloud';
import { QuillaryApiError } from '../errors';
import type { CloudApiClient } from './CloudApiClient';
import { member, optionalText } from './connection';

export function createLiveTranscriptionCalls(api: CloudApiClient) {
  return {
    /** What the launch bar needs to have speech written down; it works for a short time only. */
    async mintDeepgramToken(): Promise<LiveTranscriptionToken> {
      const clientId = await api.requireUserId();
      // A new `sessionId` is drawn for each call.
      const body = { sessionId: randomUUID(), clientId };
      const reply = await api.request('/api/recording/deepgram-token', { body });
      const token = optionalText(member(reply, 'token'));
      const wsUrl = optionalText(member(reply, 'wsUrl'));
      // Either value alone doesn't do: a reply with a token but no `wsUrl` ends in the 502 below.
      if (token && wsUrl) return { token, wsUrl };
      throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', 'Live transcription is unavailable.');
    },
  };
}
