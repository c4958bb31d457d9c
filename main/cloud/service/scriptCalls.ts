import { errorMessage } from '../../../bridge/errorMessage';
import type { InstructionsDocument, SpeechOptions } from '../../../bridge/records/cloudDocuments';
import { say } from '../../texts/say';
import { isStructured, QuillaryApiError, unwrapData } from '../errors';
import type { CloudApiClient } from './CloudApiClient';
import { member } from './connection';
import { readScript } from './documents';

/** Null when the service says that there is nothing under this address, or one of these statuses. */
export async function readUnless<Document>(
  statuses: readonly number[],
  request: Promise<unknown>,
  read: (reply: unknown) => Document,
): Promise<Document | null> {
  try {
    return read(await request);
  } catch (error) {
    if (error instanceof QuillaryApiError && statuses.includes(error.status)) return null;
    throw error;
  }
}

function updatedInstructions(reply: unknown): InstructionsDocument | null {
  const document = member(unwrapData(reply), 'updatedInstructions');
  return isStructured(document) ? readScript(document) : null;
}

/** The script of an uploaded recording, which the service calls its instructions. */
export function createScriptCalls(api: CloudApiClient) {
  const pathOf = (sessionId: string) =>
    `/api/session/${encodeURIComponent(sessionId)}/instructions`;

  const getInstructions = (sessionId: string) =>
    readUnless([404], api.request(pathOf(sessionId)), readScript);
  async function requireInstructions(sessionId: string): Promise<InstructionsDocument> {
    const document = await getInstructions(sessionId);
    if (!document) throw new QuillaryApiError(404, 'NOT_FOUND', say('Script not found.'));
    return document;
  }

  /** The service has done its paid work: that it can't be read doesn't mean that it was refused. */
  async function readPaidScript(sessionId: string): Promise<InstructionsDocument> {
    try {
      return await requireInstructions(sessionId);
    } catch (error) {
      throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', errorMessage(error));
    }
  }

  return {
    getInstructions,
    async saveInstructions(
      sessionId: string,
      instructions: InstructionsDocument,
      changeSummary: string,
    ): Promise<InstructionsDocument> {
      const body = { instructions, changeSummary, isUserEdit: true };
      return updatedInstructions(await api.request(pathOf(sessionId), { body })) ?? instructions;
    },
    async generateSpeech(
      sessionId: string,
      options: SpeechOptions = {},
    ): Promise<InstructionsDocument> {
      const body = { sessionId, ...options };
      const reply = await api.order('/api/generate-speech', body);
      return updatedInstructions(reply) ?? readPaidScript(sessionId);
    },
    async translateVideo(sessionId: string, targetLanguage: string): Promise<InstructionsDocument> {
      const path = `/api/recordings/${encodeURIComponent(sessionId)}/video/translate`;
      await api.order(path, { targetLanguage });
      return readPaidScript(sessionId);
    },
  };
}
