/*
 * Fetches, orders, changes and exports a recording's article. Generating, translating and chatting
 * go through `payOnce`, which is given a `wish` that identifies the order, a `place` that sends it
 * and a `find` that looks for a result the service already has. Plain reads and updates skip it.
 * For changes to an existing article, `find` compares visible words, since an article is there
 * before the work is done.
 */
import { isDeepStrictEqual } from 'node:util';
import type {
  ArticleChatReply,
  ArticleExportFormat,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import { resolveCdnUrl } from '../../../bridge/records/cloudService';
import { say } from '../../texts/say';
import { isStructured, QuillaryApiError } from '../errors';
import { member, optionalText, type ServiceConnection } from './connection';
import { readArticle, wordsOf } from './documents';
import type { PayOnce } from './payOnce';
import { readUnless } from './scriptCalls';

/**
 * Null stands for a reply without an article, which lets `order` look further instead of failing
 * at once.
 */
function articleOf(reply: unknown): InstructionArticle | null {
  const article = member(reply, 'instructionArticle');
  return isStructured(article) ? readArticle(article) : null;
}

/** The step-by-step article that the service writes from a script. */
export function createArticleCalls({ api, endpoints }: ServiceConnection, payOnce: PayOnce) {
  const pathOf = (sessionId: string) => `/api/recordings/${encodeURIComponent(sessionId)}/article`;

  // Of a recording without an article the service says that nobody may read it.
  const getArticle = (sessionId: string) =>
    readUnless([403, 404], api.request(pathOf(sessionId)), readArticle);

  /** Has an article made; `find` is for an answer that doesn't hold it. */
  async function order(
    { path, body, failure }: { path: string; body: unknown; failure: string },
    find: () => Promise<InstructionArticle | null>,
  ): Promise<InstructionArticle> {
    // `find` runs here only when the reply arrived without an article. If `api.order` itself
    // throws, this line isn't completed and the error goes to the caller.
    const article = articleOf(await api.order(path, body)) ?? (await find());
    if (article) return article;
    throw Object.assign(new QuillaryApiError(502, 'UPSTREAM_FAILURE', failure), {
      isExplained: true,
    });
  }

  /** What the service has in place of the article that the user sees. */
  async function findChanged(sessionId: string, words: string[]) {
    const latest = await getArticle(sessionId);
    // An article with the same words as the user's shows no sign of the work, so it counts as not
    // found. Editing one heading is enough to make it count as changed.
    return latest && !isDeepStrictEqual(wordsOf(latest), words) ? latest : null;
  }

  return {
    getArticle,
    generateArticle(sessionId: string): Promise<InstructionArticle> {
      const find = () => getArticle(sessionId);
      const failure = say('The article could not be generated.');
      const request = { path: '/api/generate-article', body: { sessionId }, failure };
      return payOnce({ wish: ['article', sessionId], find, place: () => order(request, find) });
    },
    async updateArticle(sessionId: string, article: InstructionArticle): Promise<void> {
      const body = { instructionArticle: article };
      // The method is named because a call with a body would otherwise go out as POST.
      await api.request(`${pathOf(sessionId)}/update`, { method: 'PUT', body });
    },
    translateArticle(
      sessionId: string,
      targetLanguage: string,
      article: InstructionArticle,
    ): Promise<InstructionArticle> {
      // The words are taken from the article as the user sees it, before the order. They are part
      // of the wish too, so translating an edited article is a different wish from translating the
      // earlier text.
      const words = wordsOf(article);
      const find = () => findChanged(sessionId, words);
      const failure = say('The article could not be translated.');
      const path = `${pathOf(sessionId)}/translate`;
      return payOnce({
        wish: ['article translation', sessionId, targetLanguage, words],
        find,
        place: () => order({ path, body: { targetLanguage }, failure }, find),
      });
    },
    /** Answers where the file is. */
    async exportArticle(sessionId: string, format: ArticleExportFormat): Promise<string> {
      const body = { sessionId, format };
      const reply = await api.order('/api/export-article', body);
      const url = optionalText(member(reply, 'url'));
      if (url === null) throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', say('Export failed.'));
      return resolveCdnUrl(url, endpoints.cdnUrl);
    },
    chatArticle(
      sessionId: string,
      message: string,
      article: InstructionArticle,
    ): Promise<ArticleChatReply> {
      const words = wordsOf(article);
      return payOnce({
        wish: ['article chat', sessionId, message, words],
        async find() {
          const revised = await findChanged(sessionId, words);
          // The stored article doesn't include the chat's message, so a revision found this way
          // comes with an empty reply.
          return revised && { reply: '', article: revised };
        },
        async place() {
          const reply = await api.order('/api/article/chat', { sessionId, message, article });
          return {
            reply: String(member(reply, 'message') ?? ''),
            article: articleOf(reply) ?? article,
          };
        },
      });
    },
  };
}
