/*
 * Makes calls to the cloud service go wrong and checks the sentence the user then reads. A test
 * opens a signed-in page with `openPage`, tells the service through `interrupt` how to answer one
 * kind of path, then makes the matching call and hands the error of its result to
 * `describeCloudError`. The rows pair a key of `calls`, what the user was doing, with a key of
 * `stumbles`, how the answer fails. The order matters: signing in comes before the interruption,
 * and fake timers come between the two and the call.
 */
import { writeFile } from 'node:fs/promises';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { createBridge } from '../bridge/createBridge';
import type { PageConnection } from '../bridge/PageConnection';
import type { Bridge } from '../bridge/page';
import type { CloudResult } from '../bridge/records/cloud';
import { registerCloudIpc } from '../main/cloud/registerCloudIpc';
import { createTestContext } from '../main/testContext';
import { setLanguage } from '../main/texts/say';
import { describeCloudError } from '../renderer/account/describeCloudError';
import { type Interruption, startCloudService } from './tools/cloudService';

// Runs after a failed test as well, so a silent row can't leave its fake clock to the next one.
afterEach(() => vi.useRealTimers());

/** A signed-in page whose calls go through the main process to a service that runs for one test. */
async function openPage() {
  const service = await startCloudService();
  // Registered right after the start, so the service stops even when a later step of the setup
  // throws.
  onTestFinished(service.stop);
  const env = { ...service.env, QUILLARY_DEV_HEADLESS_LOGIN: '1' };
  const context = createTestContext({ env });
  registerCloudIpc(context, { resolveFfmpegPath: () => 'ffmpeg' });
  const page = context.page();
  const { quillary } = createBridge({
    request: page.request,
    requestSync: page.requestSync,
    post: page.tell,
    // Subscribing does nothing and hands back an empty function for unsubscribing: no event
    // reaches the page here.
    subscribe: () => () => {},
  } as unknown as PageConnection);
  // Checked here so that a broken sign-in shows as itself, and not as a wrong sentence at the end
  // of a row.
  expect(await quillary.signIn()).toMatchObject({ ok: true });
  const session = { id: 's', name: 'Tour', createdAt: '', file: null };
  service.state.sessions.set('s', { ...session, instructions: {}, article: null });
  return { service, quillary };
}

type Service = Bridge['quillary'];

/**
 * `what` is the piece of a path that the service counts and interrupts by. `limitMs` is how far a
 * silent row moves the fake clock, so it must reach the program's own time limit for that call;
 * were it shorter, the reply would stay pending.
 */
const calls = {
  'looking something up': {
    what: '/instructions',
    call: ({ getInstructions }: Service) => getInstructions('s'),
    limitMs: 30_000,
  },
  'looking into the database': {
    what: '/graphql',
    call: ({ listStudioProjects }: Service) => listStudioProjects(),
    limitMs: 30_000,
  },
  'having something written': {
    what: '/api/generate-article',
    call: ({ generateArticle }: Service) => generateArticle('s'),
    limitMs: 15 * 60_000,
  },
  'fetching a file': {
    what: '/cdn/',
    call: ({ downloadNarration }: Service) => downloadNarration('s', 'a.mp3', 'a'),
    limitMs: 30_000,
  },
  'sending a video': {
    what: '/storage/',
    // The upload needs a file that exists, so a few bytes are written to the path the program
    // gives out.
    async call({ createProxyRenderPath, uploadForAi }: Service) {
      const filePath = await createProxyRenderPath();
      await writeFile(filePath, 'a film');
      return uploadForAi({ filePath, projectName: 'Tour' });
    },
    limitMs: 2 * 60_000,
  },
} satisfies Record<
  string,
  { what: string; limitMs: number; call(service: Service): Promise<CloudResult<unknown>> }
>;

const unreachable = "Can't reach Quillary. Check your internet connection and try again.";
const late = 'Quillary takes too long to answer. Try again later.';
const unreadable = 'Quillary’s answer can’t be read. Try again later.';

const usedUp =
  'You have used up what your Quillary plan includes. Try again later, or choose a larger plan.';

/**
 * `satisfies` keeps the keys as literal types, so a misspelt key in a row below doesn't compile.
 * The body that is far too much has 17 × 1,048,576 = 17,825,792 characters, and the rows expect it
 * to be refused as unreadable.
 */
const stumbles = {
  silence: 'silent',
  'half an answer': 'cut off',
  'a broken line': 'hang up',
  'a failure': { status: 500, body: { message: 'Out of order' } },
  'a limit': { status: 429 },
  'the login page of a hotel': { status: 200, body: '<h1>Welcome</h1>', type: 'text/html' },
  'far too much': { status: 200, body: 'x'.repeat(17 * 2 ** 20) },
  'a list': { status: 200, body: ['a', 'b'] },
  'a text for an article': { status: 200, body: { instructionArticle: 'soon' } },
} satisfies Record<string, Interruption>;

test.each<[keyof typeof calls, keyof typeof stumbles, string]>([
  ['looking something up', 'silence', late],
  ['looking something up', 'half an answer', unreachable],
  ['looking something up', 'a failure', 'Out of order'],
  ['looking something up', 'the login page of a hotel', unreadable],
  ['looking something up', 'far too much', unreadable],
  ['looking something up', 'a list', unreadable],
  ['looking into the database', 'silence', late],
  ['looking into the database', 'half an answer', unreachable],
  ['looking into the database', 'a failure', 'Quillary request failed.'],
  ['looking into the database', 'the login page of a hotel', unreadable],
  ['having something written', 'silence', late],
  ['having something written', 'a failure', 'Out of order'],
  ['having something written', 'a limit', usedUp],
  ['having something written', 'a text for an article', 'The article could not be generated.'],
  ['fetching a file', 'silence', late],
  ['fetching a file', 'half an answer', unreachable],
  ['fetching a file', 'a failure', 'Audio download failed.'],
  ['sending a video', 'silence', late],
  ['sending a video', 'a broken line', unreachable],
  ['sending a video', 'a failure', 'Upload failed (HTTP 500): {"message":"Out of order"}'],
])('%s: after %s the user reads “%s”', async (kind, stumble, told) => {
  const { service, quillary } = await openPage();
  const { what, call, limitMs } = calls[kind];
  // Taken before the call, so that requests already made don't pass for the one awaited below.
  const calledBefore = service.count(what);
  const isSilent = stumble === 'silence';
  service.interrupt(what, stumbles[stumble]);
  // The setup has run on the real clock; the call must start on the fake one, or its time limit
  // couldn't be moved. `setImmediate` isn't in the list because the loop below waits with it.
  if (isSilent) vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const reply = call(quillary);
  if (isSilent) {
    // Waits without a timer, and so without moving the fake ones.
    while (service.count(what) === calledBefore) await new Promise(setImmediate);
    // Comes after the request has arrived: moved too early, the clock could pass before the time
    // limit is set, and the reply would never come.
    vi.advanceTimersByTime(limitMs);
  }
  const { ok, error } = (await reply) as CloudResult<unknown> & { error: never };
  // A call that succeeds gives 'nothing', which no row expects, so it fails with a clear
  // difference.
  expect(ok ? 'nothing' : describeCloudError(error)).toBe(told);
});

test.each<[string, keyof typeof calls, Interruption, string]>([
  ['what has broken', 'having something written', stumbles['a failure'], 'Kein Artikel.'],
  [
    'what its database says',
    'looking into the database',
    { status: 200, body: { errors: [{ message: 'query error' }] } },
    'Kein Artikel.',
  ],
  ['what its storage says', 'sending a video', stumbles['a failure'], 'Kein Artikel.'],
  [
    'why it refuses something',
    'having something written',
    { status: 403, body: { message: 'Not in your plan' } },
    'Not in your plan',
  ],
])(
  'in another language, the user reads of %s no more English than helps',
  async (_, kind, answer, told) => {
    setLanguage('de');
    // The language outlives a test, so it is put back even when an expectation fails.
    onTestFinished(() => void setLanguage('en'));
    const { service, quillary } = await openPage();
    service.interrupt(calls[kind].what, answer);
    const { error } = (await calls[kind].call(quillary)) as CloudResult<unknown> & { error: never };
    // The second argument is the sentence to fall back on. Three rows expect it in place of
    // English details; the refusal with status 403 keeps the service's own words, since they tell
    // the user the reason.
    expect(describeCloudError(error, 'Kein Artikel.')).toBe(told);
  },
);
