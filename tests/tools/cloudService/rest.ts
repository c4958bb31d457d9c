/*
 * Holds the REST answers, keyed by method and path pattern. The caller matches the pattern, finds
 * the session's id in the path or the body, and checks its owner before a handler runs. Handlers
 * read and replace scripts and articles in the shared state, and paid ones take credits with
 * `spend`, which throws when too few are left. What a handler returns is sent as JSON.
 */
import { randomUUID } from 'node:crypto';
import type {
  InstructionArticle,
  InstructionsDocument,
} from '../../../bridge/records/cloudDocuments';
import { translate, writeArticle } from './documents';
import { type CloudServiceState, ServiceFailure } from './state';

interface RestCall {
  state: CloudServiceState;
  /** Where this service is reached. */
  url: string;
  /** The part of the path that stands for the session. */
  id: string;
  // biome-ignore lint/suspicious/noExplicitAny: whatever the program sends
  body: any;
  process(sessionId: string): void;
}

/**
 * Serves as a handler of its own, and as a check that an article exists before credits are spent.
 */
function articleOf({ state, id }: RestCall): InstructionArticle {
  const { article } = state.session(id);
  if (!article) throw new ServiceFailure(404, 'NOT_FOUND', 'No article yet');
  return article;
}

/** Lets a file be put into the storage. */
export const uploadSignature = 'secret';

/** `:id` in a path is the session, which otherwise stands in the body. */
export const restAnswers: Record<string, (call: RestCall) => unknown> = {
  'GET /api/billing/wallet': ({ state }) => ({
    subscription_balance: state.credits,
    topup_balance: 0,
    total_available: state.credits,
    plan_name: 'Demo',
    credits_reset_at: null,
  }),
  'POST /api/session/user-video-upload/presigned-url'({ state, url, body }) {
    const id = randomUUID();
    const createdAt = new Date().toISOString();
    const empty = { file: null, instructions: null, article: null };
    // The record exists before the upload, with no file, script or article yet, since the upload
    // looks it up by this id.
    state.sessions.set(id, {
      id,
      ownerId: state.userId,
      name: body.projectName,
      createdAt,
      ...empty,
    });
    const videoS3Key = `uploads/${id}/${body.fileName}`;
    return {
      data: {
        sessionId: id,
        videoS3Key,
        uploadUrl: `${url}/storage/${id}?signature=${uploadSignature}`,
      },
    };
  },
  'POST /api/session/user-video-upload/process'({ process, body }) {
    process(body.sessionId);
    return { success: true };
  },
  'GET /api/session/:id/instructions': ({ state, id }) => state.script(id),
  'POST /api/session/:id/instructions'({ state, id, body }) {
    const updatedInstructions = body.instructions as InstructionsDocument;
    state.session(id).instructions = updatedInstructions;
    return { data: { updatedInstructions } };
  },
  'POST /api/generate-speech'({ state, id }) {
    state.spend(20);
    // Works on a copy, so the script object handed out earlier doesn't change; the stored one is
    // replaced as a whole below.
    const updatedInstructions = structuredClone(state.script(id));
    const narration = updatedInstructions.narrations![0]!;
    // A first narration gets version 1 and an address that ends in `v1.mp3`, the next one
    // `v2.mp3`, so the address changes with the sound.
    narration.audioVersion = (narration.audioVersion ?? 0) + 1;
    narration.scriptStatus = 'speech-generated';
    narration.generatedAudioUrl = `narration/${id}/v${narration.audioVersion}.mp3`;
    state.session(id).instructions = updatedInstructions;
    return { data: { updatedInstructions } };
  },
  'POST /api/recordings/:id/video/translate'({ state, id, body }) {
    state.spend(50);
    const translated = translate(state.script(id), body.targetLanguage);
    state.session(id).instructions = { ...translated, language: body.targetLanguage };
    return { success: true };
  },
  'POST /api/generate-article'({ state, url, id }) {
    // Read before `spend`, so a recording without a script fails without costing anything.
    const script = state.script(id);
    state.spend(5);
    const session = state.session(id);
    // The pictures aren't made here: 3.5 seconds becomes an address that ends in `3.50.jpg`, and
    // the frame is taken from the video when that address is fetched.
    session.article = writeArticle(
      session.name,
      script,
      (seconds) => `${url}/cdn/picture/${id}/${seconds.toFixed(2)}.jpg`,
    );
    return { instructionArticle: session.article };
  },
  'GET /api/recordings/:id/article': articleOf,
  'PUT /api/recordings/:id/article/update'({ state, id, body }) {
    state.session(id).article = body.instructionArticle;
    return { success: true };
  },
  'POST /api/recordings/:id/article/translate'(call) {
    const article = articleOf(call);
    call.state.spend(50);
    const instructionArticle = translate(article, call.body.targetLanguage);
    call.state.session(call.id).article = instructionArticle;
    return { instructionArticle };
  },
  'POST /api/export-article'(call) {
    // Called only for its 404 when there is no article; the text itself is written when the
    // address below is fetched.
    articleOf(call);
    call.state.spend(1);
    // Relative to `/cdn`, where the file code splits a name such as `abc.md` into session and
    // format.
    return { url: `/exports/${call.id}.${call.body.format}` };
  },
  'POST /api/article/chat'({ state, id, body }) {
    state.spend(2);
    const instructionArticle = { ...body.article, title: `${body.article.title} (revised)` };
    state.session(id).article = instructionArticle;
    return { message: `Done: ${body.message}`, instructionArticle };
  },
  'POST /api/recording/deepgram-token': ({ url }) => ({
    token: 'speech-token',
    wsUrl: `${url.replace('http', 'ws')}/speech?punctuate=true`,
  }),
};
