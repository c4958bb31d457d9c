/*
 * Reads and saves a script, and has it spoken or translated for credits. Reading and saving go
 * straight to the service, while paid work goes through `payOnce`, which gets a `wish` to
 * recognise the order by, `place` to order it and `find` to fetch what was made. Both kinds of
 * paid work tell a finished result from the old script by comparing the two, by voiceover version
 * or by words.
 */
import { isDeepStrictEqual } from 'node:util';
import { errorMessage } from '../../../bridge/errorMessage';
import {
  type InstructionsDocument,
  isSpoken,
  type SpeechOptions,
  videoNarration,
  voiceoverVersion,
} from '../../../bridge/records/cloudDocuments';
import { say } from '../../texts/say';
import { isStructured, QuillaryApiError, unwrapData } from '../errors';
import type { CloudApiClient } from './CloudApiClient';
import { member } from './connection';
import { readScript, wordsOf } from './documents';
import type { PayOnce } from './payOnce';

/** Null when the service says that there is nothing under this address, or one of these statuses. */
export async function readUnless<Document>(
  statuses: readonly number[],
  request: Promise<unknown>,
  read: (reply: unknown) => Document,
): Promise<Document | null> {
  try {
    return read(await request);
  } catch (error) {
    // Other failures go on to the caller, so a broken line isn't taken for a missing document.
    if (error instanceof QuillaryApiError && statuses.includes(error.status)) return null;
    throw error;
  }
}

function updatedInstructions(reply: unknown): InstructionsDocument | null {
  const document = member(unwrapData(reply), 'updatedInstructions');
  // Null leaves the choice to the caller: saving falls back on what was sent, speech on reading
  // the script again.
  return isStructured(document) ? readScript(document) : null;
}

/** The script of an uploaded recording, which the service calls its instructions. */
export function createScriptCalls(api: CloudApiClient, payOnce: PayOnce) {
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
      // Whatever the status was, even a 404, it leaves here as a 502; only the message is kept.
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
    // `placed` is taken out of the options, so it is neither sent nor part of the wish: a window
    // that has a voiceover and one that has none share the same note.
    async generateSpeech(
      sessionId: string,
      { placed, ...options }: SpeechOptions = {},
    ): Promise<InstructionsDocument> {
      // Read before anything is ordered, so a missing script ends in a 404 without an order.
      const script = await requireInstructions(sessionId);
      const { voiceId } = videoNarration(script) ?? {};
      return payOnce<InstructionsDocument>({
        wish: ['voiceover', sessionId, options, wordsOf(script), voiceId],
        // It may speak another text: a translated script still names that of the text before.
        before: voiceoverVersion(script),
        versionOf: voiceoverVersion,
        async find(before) {
          const latest = await requireInstructions(sessionId);
          // `before` comes from the note of the order and may be older than this call; `placed` is
          // what the caller has now. The latest must differ from both.
          const isNew = ![before, placed].includes(voiceoverVersion(latest));
          return isSpoken(latest) && isNew ? latest : null;
        },
        async place() {
          const reply = await api.order('/api/generate-speech', { sessionId, ...options });
          return updatedInstructions(reply) ?? readPaidScript(sessionId);
        },
      });
    },
    translateVideo(
      sessionId: string,
      targetLanguage: string,
      script: InstructionsDocument,
    ): Promise<InstructionsDocument> {
      const words = wordsOf(script);
      return payOnce({
        wish: ['translation', sessionId, targetLanguage, words],
        async find() {
          const latest = await requireInstructions(sessionId);
          // Unchanged words mean that the translation isn't there yet, so `payOnce` keeps asking
          // or orders it.
          return isDeepStrictEqual(wordsOf(latest), words) ? null : latest;
        },
        async place() {
          const path = `/api/recordings/${encodeURIComponent(sessionId)}/video/translate`;
          await api.order(path, { targetLanguage });
          // The reply to the order isn't used; the translated script is read afterwards.
          return readPaidScript(sessionId);
        },
      });
    },
  };
}
