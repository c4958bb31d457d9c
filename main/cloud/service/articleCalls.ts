import type {
  ArticleChatReply,
  ArticleExportFormat,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import { resolveCdnUrl } from '../../../bridge/records/cloudService';
import { say } from '../../texts/say';
import { isStructured, QuillaryApiError } from '../errors';
import { member, optionalText, type ServiceConnection } from './connection';
import { readArticle } from './documents';
import { readUnless } from './scriptCalls';

function articleOf(reply: unknown): InstructionArticle | null {
  const article = member(reply, 'instructionArticle');
  return isStructured(article) ? readArticle(article) : null;
}

/** The step-by-step article that the service writes from a script. */
export function createArticleCalls({ api, endpoints }: ServiceConnection) {
  const pathOf = (sessionId: string) => `/api/recordings/${encodeURIComponent(sessionId)}/article`;

  async function requestArticle(path: string, body: unknown, failure: string) {
    const article = articleOf(await api.order(path, body));
    if (!article) throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', failure);
    return article;
  }

  return {
    generateArticle: (sessionId: string) =>
      requestArticle(
        '/api/generate-article',
        { sessionId },
        say('The article could not be generated.'),
      ),
    // Of a recording without an article the service says that nobody may read it.
    getArticle: (sessionId: string) =>
      readUnless([403, 404], api.request(pathOf(sessionId)), readArticle),
    async updateArticle(sessionId: string, article: InstructionArticle): Promise<void> {
      const body = { instructionArticle: article };
      await api.request(`${pathOf(sessionId)}/update`, { method: 'PUT', body });
    },
    translateArticle: (sessionId: string, targetLanguage: string) =>
      requestArticle(
        `${pathOf(sessionId)}/translate`,
        { targetLanguage },
        say('The article could not be translated.'),
      ),
    /** Answers where the file is. */
    async exportArticle(sessionId: string, format: ArticleExportFormat): Promise<string> {
      const body = { sessionId, format };
      const reply = await api.order('/api/export-article', body);
      const url = optionalText(member(reply, 'url'));
      if (url === null) throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', say('Export failed.'));
      return resolveCdnUrl(url, endpoints.cdnUrl);
    },
    async chatArticle(
      sessionId: string,
      message: string,
      article: InstructionArticle,
    ): Promise<ArticleChatReply> {
      const body = { sessionId, message, article };
      const reply = await api.order('/api/article/chat', body);
      return {
        reply: String(member(reply, 'message') ?? ''),
        article: articleOf(reply) ?? article,
      };
    },
  };
}
