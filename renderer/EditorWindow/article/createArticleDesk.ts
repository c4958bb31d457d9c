import { createStore, type StoreApi } from 'zustand/vanilla';
import { getBridge } from '../../../bridge/page';
import type { CloudResult } from '../../../bridge/records/cloud';
import type {
  ArticleChatReply,
  ArticleDownloadFormat,
  InstructionArticle,
} from '../../../bridge/records/cloudDocuments';
import type { CloudAccount } from '../../account/createCloudAccount';
import { describeCloudError } from '../../account/describeCloudError';
import { say } from '../../locales/say';
import { tellThatItGoesOn } from '../cloud/tellThatItGoesOn';
import { keepUnsavedWork, takeUnsavedWork } from '../cloud/unsavedWork';
import type { Notify } from '../document/documentContext';

interface ArticleState {
  article: InstructionArticle | null;
  /** Changed since it was saved. */
  isDirty: boolean;
  /** One request at a time. */
  busy: 'loading' | 'saving' | 'generating' | 'exporting' | 'chatting' | 'translating' | null;
  /** What the service last said to a wish. */
  reply: string | null;
  /** Why it isn't known whether there is an article. */
  loadError: string | null;
}

/** The article of one recording, while someone works on it. */
export interface ArticleDesk {
  readonly state: StoreApi<ArticleState>;
  /** Reads the article; returns the way to leave it, which saves what is unsaved. */
  open(): () => void;
  /** Reads it once more. */
  load(): Promise<void>;
  /** Lets the user go on. What the request still brings is shown, unless something was typed since. */
  stopWaiting(): void;
  generate(): Promise<void>;
  change(article: InstructionArticle): void;
  /** True when nothing is left to be saved. */
  save(): Promise<boolean>;
  /** True when the service has done what was asked for. */
  ask(message: string): Promise<boolean>;
  translate(language: string): Promise<void>;
  download(format: ArticleDownloadFormat): Promise<void>;
}

/** These cost credits. */
const paidRequests: readonly ArticleState['busy'][] = ['generating', 'chatting', 'translating'];

interface ArticleDeskParts {
  account: Pick<CloudAccount, 'state' | 'onChange' | 'unwrap' | 'refreshWallet'>;
  notify: Notify;
}

export function createArticleDesk(
  sessionId: string,
  { account, notify }: ArticleDeskParts,
): ArticleDesk {
  const state = createStore<ArticleState>(() => ({
    article: null,
    isDirty: false,
    busy: null,
    reply: null,
    loadError: null,
  }));
  const { getState, setState } = state;
  const cloud = () => getBridge().quillary;
  const show = (article: InstructionArticle) => setState({ article, isDirty: false });
  let stopWaiting = () => {};
  /** All that is typed or asked for gets a number, so that a late answer never replaces something newer. */
  let latest = 0;
  let shown = 0;
  let isOpen = false;
  const key = keyOf(sessionId, account);

  /** The answer; null when the user has stopped waiting for it, or has signed out. */
  async function wait<Value>(
    busy: ArticleState['busy'],
    call: () => Promise<CloudResult<Value>>,
  ): Promise<CloudResult<Value> | null> {
    setState({ busy });
    const stopped = new Promise<null>((resolve) => {
      stopWaiting = () => resolve(null);
    });
    const stopListening = account.onChange(stopWaiting);
    try {
      return await Promise.race([call(), stopped]);
    } finally {
      stopListening();
      setState({ busy: null });
    }
  }

  /** The request's value; null when it has failed, which the user is told. */
  async function request<Value>(
    busy: ArticleState['busy'],
    call: () => Promise<CloudResult<Value>>,
    fallback: string,
  ): Promise<Value | null> {
    const reply = await wait(busy, call);
    return reply && account.unwrap(reply, fallback);
  }

  async function load(): Promise<void> {
    setState({ loadError: null });
    const reply = await wait('loading', () => cloud().getArticle(sessionId));
    if (!reply?.ok) {
      const failure = say('cloud.article.failures.load');
      setState({ loadError: reply ? `${failure} ${describeCloudError(reply.error)}` : failure });
      return;
    }
    if (!reply.value) return;
    show(reply.value);
    // Unsaved text stays for the next time that somebody opens the article.
    if (!isOpen) return;
    const unsaved = takeUnsavedWork('article', sessionId) as InstructionArticle | null;
    if (unsaved) desk.change(unsaved);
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
    // The user may have typed more while this was being saved.
    if (getState().article === article) setState({ isDirty: false });
    notify.success(say('cloud.article.saved'));
    return true;
  }

  /**
   * Runs a request that costs credits. The service works on the article that it has, so unsaved
   * changes are sent first.
   */
  async function spend(work: () => Promise<void>): Promise<void> {
    if (!(await save())) return;
    await work();
    void account.refreshWallet();
  }

  /** Has the service change the article; true when it has. */
  async function changeByService(
    busy: ArticleState['busy'],
    order: (article: InstructionArticle) => Promise<CloudResult<ArticleChatReply>>,
    fallback: string,
  ): Promise<boolean> {
    let isDone = false;
    await spend(async () => {
      const { article } = getState();
      if (!article) return;
      const wish = ++latest;
      const change = async () => {
        const reply = await order(article);
        // It is paid for, and comes also when nobody waits any more.
        if (reply.ok && wish > shown) {
          shown = wish;
          show(reply.value.article);
          setState({ reply: reply.value.reply || null });
        }
        return reply;
      };
      isDone = (await request(busy, change, fallback)) !== null;
    });
    return isDone;
  }

  function tellDownloaded(path: string) {
    notify.success(say('cloud.article.downloaded'), {
      description: path,
      action: {
        label: say('cloud.article.showInFolder'),
        onClick: () => void cloud().showItemInFolder(path),
      },
    });
  }

  const desk: ArticleDesk = {
    state,
    save,
    load,
    stopWaiting() {
      if (paidRequests.includes(getState().busy)) tellThatItGoesOn(notify);
      stopWaiting();
    },
    change(article) {
      shown = ++latest;
      setState({ article, isDirty: true });
    },
    open() {
      isOpen = true;
      // What the user asked for before turning to another panel still goes on.
      const wasLeft = atWork.delete(key);
      const { busy, isDirty } = getState();
      if (!wasLeft || (!busy && !isDirty)) void load();
      const stopKeeping = keepUnsavedWork('article', () => {
        const { article, isDirty } = getState();
        return isDirty ? { sessionId, work: article } : null;
      });
      return () => {
        isOpen = false;
        void save().then((isSaved) => isSaved && stopKeeping());
        const { busy } = getState();
        if (busy && busy !== 'loading') atWork.set(key, desk);
      };
    },
    generate: () =>
      spend(async () => {
        const generate = async () => {
          const reply = await cloud().generateArticle(sessionId);
          // It is paid for, and welcome also when nobody waits for it any more.
          if (reply.ok && !getState().article) show(reply.value);
          return reply;
        };
        await request('generating', generate, say('cloud.article.failures.generate'));
      }),
    ask: (message) =>
      changeByService(
        'chatting',
        (article) => cloud().chatArticle(sessionId, message, article),
        say('cloud.article.failures.update'),
      ),
    async translate(language) {
      const translate = async (
        article: InstructionArticle,
      ): Promise<CloudResult<ArticleChatReply>> => {
        const reply = await cloud().translateArticle(sessionId, language, article);
        return reply.ok ? { ok: true, value: { article: reply.value, reply: '' } } : reply;
      };
      await changeByService('translating', translate, say('cloud.article.failures.translate'));
    },
    download: (format) =>
      spend(async () => {
        const title = getState().article?.title || say('cloud.article.fileName');
        const download = async () => {
          const reply = await cloud().downloadArticle(sessionId, format, title);
          // The file is written also when nobody waits for it any more.
          if (reply.ok && reply.value) tellDownloaded(reply.value);
          return reply;
        };
        await request('exporting', download, say('cloud.article.failures.download'));
      }),
  };
  return desk;
}

const keyOf = (sessionId: string, account: Pick<CloudAccount, 'state'>) =>
  `${sessionId} ${account.state.getState().account.userId}`;

/** Desks that were left while the service was at work. */
const atWork = new Map<string, ArticleDesk>();

/** The desk for a recording's article, where the last request may still go on. */
export function takeArticleDesk(sessionId: string, parts: ArticleDeskParts): ArticleDesk {
  return atWork.get(keyOf(sessionId, parts.account)) ?? createArticleDesk(sessionId, parts);
}
