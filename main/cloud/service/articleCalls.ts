import type {
  ArticleChatReply,
  ArticleExportFormat,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import { resolveCdnUrl } from '../../../bridge/records/cloudService';
import { isStructured, QuillaryApiError } from '../errors';
import { member, optionalText, type ServiceConnection } from './connection';
import { requestOrNull } from './scriptCalls';

function articleOf(reply: unknown): InstructionArticle | null {
  const article = member(reply, 'instructionArticle');
  return isStructured(article) ? article : null;
}

/** The step-by-step article that the service writes from a script. */
export function createArticleCalls({ api, endpoints }: ServiceConnection) {
  const pathOf = (sessionId: string) => `/api/recordings/${encodeURIComponent(sessionId)}/article`;

  async function requestArticle(path: string, body: unknown, failure: string) {
    const article = articleOf(await api.request(path, { body }));
    if (!article) throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', failure);
    return article;
  }

  return {
    generateArticle: (sessionId: string) =>
      requestArticle('/api/generate-article', { sessionId }, 'The article could not be generated.'),
    async getArticle(sessionId: string): Promise<InstructionArticle | null> {
      // Of a recording without an article the service says that nobody may read it.
      return (await requestOrNull(api, pathOf(sessionId), [403, 404])) as InstructionArticle | null;
    },
    async updateArticle(sessionId: string, article: InstructionArticle): Promise<void> {
      const body = { instructionArticle: article };
      await api.request(`${pathOf(sessionId)}/update`, { method: 'PUT', body });
    },
    translateArticle: (sessionId: string, targetLanguage: string) =>
      requestArticle(
        `${pathOf(sessionId)}/translate`,
        { targetLanguage },
        'The article could not be translated.',
      ),
    /** Answers where the file is. */
    async exportArticle(sessionId: string, format: ArticleExportFormat): Promise<string> {
      const reply = await api.request('/api/export-article', { body: { sessionId, format } });
      const url = optionalText(member(reply, 'url'));
      if (url === null) throw new QuillaryApiError(502, 'UPSTREAM_FAILURE', 'Export failed.');
      return resolveCdnUrl(url, endpoints.cdnUrl);
    },
    async chatArticle(
      sessionId: string,
      message: string,
      article: InstructionArticle,
    ): Promise<ArticleChatReply> {
      const body = { sessionId, message, article };
      const reply = await api.request('/api/article/chat', { body });
      return {
        reply: String(member(reply, 'message') ?? ''),
        article: articleOf(reply) ?? article,
      };
    },
  };
}
