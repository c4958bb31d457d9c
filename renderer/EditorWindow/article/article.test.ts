// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import type { CloudResult } from '../../../bridge/records/cloud';
import type { InstructionArticle } from '../../../bridge/records/cloudDocuments';
import { articleAssetUrl } from '../../../bridge/records/cloudService';
import { createCloudAccount } from '../../account/createCloudAccount';
import {
  articleRunsToLines,
  articleTextStyle,
  hexWithOpacityToRgba,
  parseFontWeight,
  replaceSegmentText,
} from './articleText';
import { takeArticleDesk } from './createArticleDesk';

// Takes the bridge away, so that no test goes on with the service of the one before.
afterEach(() => {
  globalThis.quillaryBridge = undefined;
});

const ok = <Value>(value: Value) => ({ ok: true, value }) as const;
const refuse = (code: string, message: string) =>
  ({ ok: false, error: { status: 0, code, message, details: null } }) as const;

/**
 * Puts a bridge in place that knows only `getWallet` and the calls that a test hands in. Notices
 * of every kind land in one list, so tests can check their text and order, but not whether they
 * were errors.
 */
function serve(service: Partial<Bridge['quillary']>) {
  const quillary = { getWallet: async () => ok(null as never), ...service };
  globalThis.quillaryBridge = { quillary: quillary as never };
  const messages: string[] = [];
  const say = (message: string) => messages.push(message);
  const notify = { success: say, error: say, info: say, warning: say };
  return { messages, parts: { account: createCloudAccount(notify, true), notify } };
}

test('an article that can’t be loaded isn’t taken for none, and one that was paid for comes when nobody waits', async () => {
  const getArticle = vi.fn<Bridge['quillary']['getArticle']>(async () => ok(null));
  const generateArticle = vi.fn<Bridge['quillary']['generateArticle']>();
  const { parts, messages } = serve({ getArticle, generateArticle });
  // Holds for the first call only. The next one falls back to the default answer, a success
  // without an article, which clears the error.
  getArticle.mockResolvedValueOnce(refuse('INTERNAL', 'Out of order'));
  const desk = takeArticleDesk('paid', parts);
  const leave = desk.open();
  const state = () => desk.state.getState();
  // `open` returns the way to leave and not a promise, so the end of loading has to be polled for.
  await expect.poll(() => state().loadError).toBe('Could not load the article. Out of order');
  await desk.load();
  expect(state().loadError).toBeNull();

  // Left while the service writes, and found again.
  let answer = (_: CloudResult<InstructionArticle>) => {};
  // The promise stays open until the test calls `answer`, which lets it leave, return and stop
  // waiting while the service is still writing.
  generateArticle.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const generating = desk.generate();
  await expect.poll(() => state().busy).toBe('generating');
  leave();
  // While work is going on, the same desk must be handed out again; a fresh one would know nothing
  // of the article on its way.
  expect(takeArticleDesk('paid', parts)).toBe(desk);
  desk.open();
  expect(state().busy).toBe('generating');
  desk.stopWaiting();
  // Settles although the service hasn't answered, because `stopWaiting` ends the wait and not the
  // work.
  await generating;
  expect([state().busy, messages.at(-1)]).toEqual([null, expect.stringContaining('is charged')]);
  // The answer comes when nobody waits for it, and still has to reach the desk.
  answer(ok({ title: 'Tour' }));
  await expect.poll(() => state().article?.title).toBe('Tour');
});

test('an article is saved before anything is made of it, and when it is left', async () => {
  const service = {
    getArticle: async () => ok({ title: 'Tour' }),
    updateArticle: vi.fn<Bridge['quillary']['updateArticle']>(async () => ok(undefined)),
    downloadArticle: vi.fn(async () => ok('/guide.pdf')),
  } satisfies Partial<Bridge['quillary']>;
  const { parts, messages } = serve(service);
  const desk = takeArticleDesk('s', parts);
  const leave = desk.open();
  await expect.poll(() => desk.state.getState().article).toEqual({ title: 'Tour' });

  // Only the first save is refused; the second goes through with the default answer.
  service.updateArticle.mockResolvedValueOnce(refuse('INTERNAL', 'Full'));
  desk.change({ title: 'Mine' });
  await desk.download('pdf');
  expect(messages).toEqual(['Full']);
  // A failed save stops the download, as the file would otherwise lack the latest changes.
  expect(service.downloadArticle).not.toHaveBeenCalled();
  // The change is still unsaved, so this call saves again and then downloads, which gives the two
  // notices.
  await desk.download('pdf');
  expect(messages.slice(1)).toEqual(['Article saved', 'Article downloaded']);
  expect(service.downloadArticle).toHaveBeenCalledWith('s', 'pdf', 'Mine');

  desk.change({ title: 'Last word' });
  leave();
  // Checked without waiting: leaving has to start the save right away.
  expect(service.updateArticle).toHaveBeenLastCalledWith('s', { title: 'Last word' });

  const closing = takeArticleDesk('s', parts);
  closing.open();
  await expect.poll(() => closing.state.getState().article).not.toBeNull();
  closing.change({ title: 'Cut short' });
  // The page goes away with a change that wasn't saved. The text must be kept for the next desk of
  // this session.
  window.dispatchEvent(new Event('pagehide'));
  // A look at it that ends before it is there takes nothing along.
  const hasty = takeArticleDesk('s', parts);
  // Opens and leaves in one go, before the article can have arrived. This must not use up the kept
  // text, which `reopened` still has to find.
  hasty.open()();
  await expect.poll(() => hasty.state.getState().article).not.toBeNull();
  const reopened = takeArticleDesk('s', parts);
  reopened.open();
  // The service would answer with `Tour`, so `Cut short` can only come from the kept text. It
  // counts as dirty because the service doesn't have it yet.
  await expect
    .poll(() => reopened.state.getState())
    .toMatchObject({
      article: { title: 'Cut short' },
      isDirty: true,
    });
});

test('a change by the service is shown when it comes, but not over typed text', async () => {
  // Plays the stored article: a save writes it and a load reads it back.
  let atService: InstructionArticle = { title: 'Tour' };
  let answer = (_: CloudResult<InstructionArticle>) => {};
  const translateArticle = vi.fn<Bridge['quillary']['translateArticle']>();
  const { parts } = serve({
    getArticle: async () => ok(atService),
    async updateArticle(_, article) {
      atService = article;
      return ok(undefined);
    },
    translateArticle,
  });
  const desk = takeArticleDesk('changed', parts);
  desk.open();
  const title = () => desk.state.getState().article?.title;
  await expect.poll(title).toBe('Tour');

  const cancelTranslation = async () => {
    // The executor runs at once, so from here on `answer` belongs to this translation and no
    // longer to the one before.
    translateArticle.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    const translating = desk.translate('es');
    await expect.poll(() => desk.state.getState().busy).toBe('translating');
    await new Promise((resolve) => setTimeout(resolve));
    desk.stopWaiting();
    await translating;
  };
  await cancelTranslation();
  // Nothing was typed since the wait ended, so the late translation may be shown.
  answer(ok({ title: 'Visita' }));
  await expect.poll(title).toBe('Visita');
  await cancelTranslation();
  desk.change({ title: 'Mine' });
  answer(ok({ title: 'Recorrido' }));
  // A title that must stay the same can't be polled for, so a short fixed wait gives a wrong
  // replacement time to show up.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(title()).toBe('Mine');
  // Here the translation is awaited to the end, and text typed during the call still wins over its
  // result.
  translateArticle.mockImplementationOnce(async () => {
    desk.change({ title: 'Typed meanwhile' });
    return ok({ title: 'Visita' });
  });
  await desk.translate('es');
  expect(title()).toBe('Typed meanwhile');
});

// Covers both orders in which two answers can come, each with the second wish awaited or left as
// well.
test.each([
  [[0, 1], 'awaited'],
  [[1, 0], 'awaited'],
  [[0, 1], 'left, too'],
  [[1, 0], 'left, too'],
])(
  'a wish after one that was left is what is shown, whichever comes first: %o, %s',
  async (order, latest) => {
    const answers: ((article: InstructionArticle) => void)[] = [];
    const { parts } = serve({
      getArticle: async () => ok({ title: 'Tour' }),
      chatArticle: (_, message) =>
        new Promise((resolve) => {
          // The reply repeats the wish, which shows whose reply ends up in the store.
          answers.push((article) => resolve(ok({ reply: message, article })));
        }),
    });
    // Each case has a session of its own, so that it can't be given the desk of another case.
    const desk = takeArticleDesk(`reworded ${order} ${latest}`, parts);
    desk.open();
    const state = () => desk.state.getState();
    await expect.poll(() => state().article).not.toBeNull();
    const left = desk.ask('Shorter');
    await expect.poll(() => answers.length).toBe(1);
    desk.stopWaiting();
    await left;
    const asked = desk.ask('Much shorter');
    await expect.poll(() => answers.length).toBe(2);
    if (latest !== 'awaited') desk.stopWaiting();
    for (const index of order) {
      // The title goes with the wish and not with the order. For `[1, 0]`, `T` comes first, and
      // the late `A tour` of the older wish must not replace it.
      answers[index]!({ title: ['A tour', 'T'][index] });
      await new Promise((resolve) => setTimeout(resolve));
    }
    expect([await asked, state().article?.title, state().reply]).toEqual([
      latest === 'awaited',
      'T',
      'Much shorter',
    ]);
  },
);

test('the look that the service gives a text is understood', () => {
  // Names are matched whatever their case or separator, and a number may come as text. Zero, an
  // empty text and an unknown name give no weight.
  expect([0, '', '600', 'Extra-Light', 'SEMI_BOLD', 'heavy'].map(parseFontWeight)).toEqual([
    undefined,
    undefined,
    600,
    200,
    600,
    undefined,
  ]);
  // Opacity is a percentage held between 0 and 100: 50 gives 0.5, 150 gives 1 and -20 gives 0. A
  // missing one means opaque.
  expect(
    [[50], [150], [-20], []].map(([opacity]) => hexWithOpacityToRgba('#ff8000', opacity)),
  ).toEqual([0.5, 1, 0, 1].map((alpha) => `rgba(255, 128, 0, ${alpha})`));
  expect(['red', '#fff'].map((color) => hexWithOpacityToRgba(color))).toEqual(['red', '#fff']);
  // Letter spacing is in hundredths of an em, so 5 becomes 0.05em. A missing colour is black, and
  // missing shadow offsets are 0.
  expect(
    articleTextStyle({ fontSize: 2, letterSpacing: 5, shadow: { enabled: true, blur: 3 } }),
  ).toMatchObject({
    color: '#000000',
    fontSize: '2vh',
    letterSpacing: '0.05em',
    textShadow: '0px 0px 3px rgba(0, 0, 0, 1)',
  });
});

test('a list has an item for each line that says something', () => {
  const style = { color: '#ff0000' };
  // Lines run across runs: `then ` and `more` make one item of two parts, each with its own style.
  // The blank line and the last one, which holds only a space, give none.
  const runs = [{ text: 'A **bold** start' }, { text: '\n\nthen ', style }, { text: 'more\n ' }];
  expect(articleRunsToLines(runs)).toEqual([
    [{ text: 'A bold start' }],
    [{ text: 'then ', style }, { text: 'more' }],
  ]);
  // New text becomes a single run in the style of the first; the other runs are dropped.
  expect(replaceSegmentText({ textContent: [{ text: 'a', style }, { text: 'b' }] }, 'c')).toEqual({
    textContent: [{ text: 'c', style }],
  });
  expect(replaceSegmentText({ text: 'a', kind: 'context' }, 'c')).toEqual({
    text: 'c',
    kind: 'context',
  });
});

test('a screenshot is found by its address or by its path', () => {
  // A path is put on the service's host with one leading slash, and a full address is kept,
  // whatever the case of its scheme.
  expect(articleAssetUrl('//a.png')).toMatch(/^https:\/\/[^/]+\/a\.png$/);
  expect(articleAssetUrl('HTTPS://x/a.png')).toBe('HTTPS://x/a.png');
  expect(articleAssetUrl('')).toBeNull();
});
