import { createStore, type StoreApi } from 'zustand/vanilla';
import { getBridge } from '../../../bridge/page';
import type { CloudResult } from '../../../bridge/records/cloud';
import type {
  ArticleDownloadFormat,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import type { CloudAccount } from '../../account/createCloudAccount';
import { say } from '../../locales/say';
import { keepUnsavedWork, takeUnsavedWork } from '../cloud/unsavedWork';
import type { Notify } from '../document/documentContext';

export interface ArticleState {
  article: InstructionArticle | null;
  /** Changed since it was saved. */
  isDirty: boolean;
  /** One request at a time. */
  busy: 'loading' | 'saving' | 'generating' | 'exporting' | 'chatting' | 'translating' | null;
  /** What the service last said to a wish. */
  reply: string | null;
}

/** The article of one recording, while someone works on it. */
export interface ArticleDesk {
  readonly state: StoreApi<ArticleState>;
  /** Reads the article; returns the way to leave it, which saves what is unsaved. */
  open(): () => void;
  generate(): Promise<void>;
  change(article: InstructionArticle): void;
  /** True when nothing is left to be saved. */
  save(): Promise<boolean>;
  /** True when the service has done what was asked for. */
  ask(message: string): Promise<boolean>;
  translate(language: string): Promise<void>;
  download(format: ArticleDownloadFormat): Promise<void>;
}

export function createArticleDesk(
  sessionId: string,
  { account, notify }: { account: Pick<CloudAccount, 'unwrap' | 'refreshWallet'>; notify: Notify },
): ArticleDesk {
  const state = createStore<ArticleState>(() => ({
    article: null,
    isDirty: false,
    busy: null,
    reply: null,
  }));
  const { getState, setState } = state;
  const cloud = () => getBridge().quillary;
  const show = (article: InstructionArticle) => setState({ article, isDirty: false });

  /** The request's value; null when it has failed, which the user is told. */
  async function request<Value>(
    busy: ArticleState['busy'],
    call: () => Promise<CloudResult<Value>>,
    fallback: string,
  ): Promise<Value | null> {
    setState({ busy });
    try {
      return account.unwrap(await call(), fallback);
    } finally {
      setState({ busy: null });
    }
  }

  async function save(): Promise<boolean> {
    const { article, isDirty } = getState();
    if (!isDirty || !article) return true;
    const update = async (): Promise<CloudResult<true>> => {
      const reply = await cloud().updateArticle(sessionId, article);
      return reply.ok ? { ok: true, value: true } : reply;
    };
    const isSaved = await request('saving', update, say('cloud.article.failures.save'));
    if (!isSaved) return false;
    // More may have been written while it was on its way.
    if (getState().article === article) setState({ isDirty: false });
    notify.success(say('cloud.article.saved'));
    return true;
  }

  /** For what costs credits and works on the article as the service has it. */
  async function spend(work: () => Promise<void>): Promise<void> {
    if (!(await save())) return;
    await work();
    void account.refreshWallet();
  }

  return {
    state,
    save,
    change: (article) => setState({ article, isDirty: true }),
    open() {
      const read = () => cloud().getArticle(sessionId);
      void request('loading', read, say('cloud.article.failures.load')).then((article) => {
        if (!article) return;
        show(article);
        const unsaved = takeUnsavedWork('article', sessionId) as InstructionArticle | null;
        if (unsaved) setState({ article: unsaved, isDirty: true });
      });
      const stopKeeping = keepUnsavedWork('article', () => {
        const { article, isDirty } = getState();
        return isDirty ? { sessionId, work: article } : null;
      });
      return () => {
        stopKeeping();
        void save();
      };
    },
    generate: () =>
      spend(async () => {
        const generate = () => cloud().generateArticle(sessionId);
        const article = await request(
          'generating',
          generate,
          say('cloud.article.failures.generate'),
        );
        if (article) show(article);
      }),
    async ask(message) {
      let isDone = false;
      await spend(async () => {
        const { article } = getState();
        if (!article) return;
        const ask = () => cloud().chatArticle(sessionId, message, article);
        const answer = await request('chatting', ask, say('cloud.article.failures.update'));
        if (!answer) return;
        show(answer.article);
        setState({ reply: answer.reply || null });
        isDone = true;
      });
      return isDone;
    },
    translate: (language) =>
      spend(async () => {
        const translate = () => cloud().translateArticle(sessionId, language);
        const article = await request(
          'translating',
          translate,
          say('cloud.article.failures.translate'),
        );
        if (article) show(article);
      }),
    download: (format) =>
      spend(async () => {
        const title = getState().article?.title || say('cloud.article.fileName');
        const download = () => cloud().downloadArticle(sessionId, format, title);
        const path = await request('exporting', download, say('cloud.article.failures.download'));
        if (!path) return;
        notify.success(say('cloud.article.downloaded'), {
          description: path,
          action: {
            label: say('cloud.article.showInFolder'),
            onClick: () => void cloud().showItemInFolder(path),
          },
        });
      }),
  };
}
