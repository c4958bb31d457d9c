/*
 * Sends a page's requests through the registered caption handlers and checks the answers, the
 * progress events and the files that remain. Caption runs go through prepareRun, which records
 * films with the real ffmpeg and starts a fixture script as the listening program; it has to mark
 * program and model as chosen before a request may use them. Most download tests go through serve,
 * which leads HTTPS requests to a local server. Both build on start, which gives each test its own
 * context.
 */
import { execFileSync } from 'node:child_process';
import {
  chmodSync,
  copyFileSync,
  existsSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from 'node:fs';
import { createServer, get, type RequestListener } from 'node:http';
import type https from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { createChosenCaptionTools } from './chosenCaptionTools';
import { registerCaptionIpc } from './registerCaptionIpc';

// Some of these run several programs on a machine that may be busy.
vi.setConfig({ testTimeout: 30_000 });

afterEach(() => {
  vi.unstubAllEnvs();
});

/**
 * The empty PATH keeps a whisper-cli installed on the machine from being found, so that a missing
 * runtime can be tested. The films still find ffmpeg, because execFileSync uses the PATH of the
 * process itself.
 */
function start(httpGet?: typeof https.get, env: Record<string, string> = {}) {
  const context = createTestContext({ env: { PATH: '', ...env } });
  const chosenTools = createChosenCaptionTools(context);
  registerCaptionIpc(context, { resolveFfmpegPath: () => 'ffmpeg' }, chosenTools, httpGet);
  const { documents, temp } = {
    documents: context.shell.app.getFolder('documents'),
    temp: context.directories.temp,
  };
  const page = context.page();
  return {
    ...context,
    chosenTools,
    page,
    documents,
    temp,
    progress: () => page.received('auto-captions-progress').flat(),
  };
}

/** A recording of five seconds with the program that listens and its model beside it. */
async function prepareRun(play = '') {
  // Goes into the environment of the process, not into the env that start takes; afterEach removes
  // it again.
  vi.stubEnv('WHISPER_PLAYS', play);
  const app = start();
  const fileOf = (name: string) => join(app.documents, name);
  const whisperExecutablePath = fileOf('whisper-cli');
  const script = join(import.meta.dirname, 'fixtures/whisperCli.mjs');
  // Like a wrapper of the user's own, it starts another program and waits for it.
  writeFileSync(whisperExecutablePath, `#!/bin/sh\n'${process.execPath}' '${script}' "$@"\n`);
  chmodSync(whisperExecutablePath, 0o755);
  const whisperModelPath = fileOf('model.bin');
  writeFileSync(whisperModelPath, 'lmgg');
  for (const tool of [whisperExecutablePath, whisperModelPath])
    await app.chosenTools.remember(tool);
  // With -y a test can record over its own file, as the one with two loudnesses does.
  const film = (name: string, ...args: string[]) => {
    const path = fileOf(name);
    execFileSync('ffmpeg', ['-v', 'error', '-y', ...args, path]);
    return path;
  };
  const picture = ['-f', 'lavfi', '-i', 'color=s=64x64:r=5:d=5'];
  const noise = ['-f', 'lavfi', '-i', 'anoisesrc=d=5:a=0.5'];
  const generate = (videoPath: string) =>
    app.page.request('generate-auto-captions', {
      videoPath,
      whisperExecutablePath,
      whisperModelPath,
      language: 'en',
    });
  return { ...app, film, picture, noise, generate, whisperExecutablePath, whisperModelPath };
}

test('speech becomes captions, and nothing stays behind', async () => {
  const { film, picture, noise, generate, progress, temp } = await prepareRun();
  const result = await generate(film('a.mkv', ...picture, ...noise));
  expect(result).toMatchObject({ success: true, message: 'Generated 2 caption cues.' });
  expect(result.cues?.map(({ text, words }) => [text, words?.length])).toEqual([
    ['Welcome back.', 2],
    ["Let's start.", 2],
  ]);
  expect(progress().map(({ step, percent }) => `${step} ${percent}`)).toEqual([
    'sound null',
    'listening 0',
    'listening 60',
    'cutting null',
  ]);
  // Film, program and model lie in the documents folder, so temp holds just what the run itself
  // has put there.
  expect(readdirSync(temp)).toEqual([]);
});

test('a quiet voice is no silence, but the noise of a microphone is', async () => {
  const { film, picture, generate } = await prepareRun();
  const countCaptions = async (loudness: number) => {
    const sound = ['-f', 'lavfi', '-i', `anoisesrc=d=5:a=${loudness}`];
    const { cues } = await generate(film('a.mkv', ...picture, ...sound));
    return cues?.length;
  };
  // An amplitude of 0.02 peaks near -34 dB of full scale and one of 0.002 near -54 dB, so the
  // limit for silence has to lie between them.
  expect(await countCaptions(0.02)).toBe(2);
  expect(await countCaptions(0.002)).toBe(0);
});

test('the separate sound of a silent recording is heard at its place', async () => {
  const { film, picture, noise, generate } = await prepareRun();
  const video = film('b.mkv', ...picture);
  const microphone = film('b.mic.wav', ...noise);
  film('b.system.wav', ...noise);
  writeFileSync(`${microphone}.json`, '{"startDelayMs": 700}');
  // The film has no sound track, so the sound comes from the files named after it, and the
  // microphone is used although system sound is there, too. The delay moves the words: 1000 + 700
  // = 1700 ms. An empty object matches any content, but the numbers of cues and words must fit.
  expect(await generate(video)).toMatchObject({
    success: true,
    message: 'Generated 2 caption cues from the microphone audio sidecar.',
    cues: [{ words: [{ startMs: 1700 }, {}] }, {}],
  });
});

// Keys that aren't listed are ignored, so "old" is held to its texts and not to word times. The
// empty list must really be empty: hearing nothing is a success.
test.each([
  ['old', { success: true, cues: [{ text: 'Welcome back.' }, { text: "Let's start." }] }],
  ['silence', { success: true, cues: [] }],
])('a runtime that plays "%s" is understood', async (play, expected) => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const { film, picture, noise, generate } = await prepareRun(play);
  expect(await generate(film('a.mkv', ...picture, ...noise))).toMatchObject(expected);
});

test('what is missing is told', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(console, 'warn').mockReturnValue();
  const { film, picture, noise, generate, page, temp, ...tools } = await prepareRun();
  const { whisperExecutablePath, whisperModelPath } = tools;
  expect(await generate(film('mute.mkv', ...picture))).toMatchObject({
    success: false,
    message: expect.stringContaining('No audio was found'),
  });
  const videoPath = film('a.mkv', ...picture, ...noise);
  const crashing = { videoPath, whisperExecutablePath, whisperModelPath, language: '?' };
  expect(await page.request('generate-auto-captions', crashing)).toMatchObject({
    error: expect.stringContaining('ended unexpectedly. Close other programs'),
  });
  // The path stays chosen; just its content is no model any more. It is still broken in the last
  // request, where the missing runtime is told nevertheless, so that complaint goes first.
  writeFileSync(whisperModelPath, 'half');
  const request = { videoPath, whisperModelPath };
  expect(await generate(request.videoPath)).toMatchObject({
    error: expect.stringContaining('speech model can’t be read'),
  });
  expect(await page.request('generate-auto-captions', request)).toMatchObject({
    canInstallRuntime: false,
    error: expect.stringContaining('No Whisper runtime was found'),
  });
  expect(readdirSync(temp)).toEqual([]);
});

test('a page has only those programs run and models read that the user has chosen', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const run = await prepareRun();
  const { documents, appSettings, film, picture, noise, page } = run;
  const videoPath = film('a.mkv', ...picture, ...noise);
  const { whisperExecutablePath, whisperModelPath } = run;
  // The copies have the same bytes as the chosen files, so what sets them apart is their paths.
  const copy = { program: join(documents, 'copy'), model: join(documents, 'copy.bin') };
  copyFileSync(whisperExecutablePath, copy.program);
  copyFileSync(whisperModelPath, copy.model);
  const foreign = { whisperExecutablePath: copy.program, whisperModelPath: copy.model };
  // Paths that get into the preferences after the tools were set up must not count as chosen. In
  // the next test, preferences written before that do count.
  appSettings.writeAppSetting('quillary.editor.preferences', foreign);
  const ask = (tools: Partial<typeof foreign>) =>
    page.request('generate-auto-captions', {
      ...{ videoPath, whisperExecutablePath, whisperModelPath, language: 'en' },
      ...tools,
    });
  expect(await ask({ whisperExecutablePath: copy.program })).toMatchObject({
    error: expect.stringContaining('No Whisper runtime was found'),
  });
  expect(await ask({ whisperModelPath: copy.model })).toMatchObject({
    error: expect.stringContaining('speech model can’t be read'),
  });
  expect(await ask({})).toMatchObject({ success: true });
});

test('what was chosen with an earlier version may be used on', async () => {
  const context = createTestContext();
  // The spaces around the path must not matter, and null must be passed over. Presets and
  // preferences are both searched.
  const snapshot = { whisperExecutablePath: ' /opt/whisper-cli ', whisperModelPath: null };
  context.appSettings.writeAppSetting('quillary.editor.presets', [{ name: 'Talk', snapshot }]);
  const preferences = { whisperModelPath: '/opt/large.bin' };
  context.appSettings.writeAppSetting('quillary.editor.preferences', preferences);
  const { isChosen } = createChosenCaptionTools(context);
  const tools = ['/opt/whisper-cli', '/opt/large.bin', '/opt/other'];
  expect(await Promise.all(tools.map(isChosen))).toEqual([true, true, false]);
});

test.each(['cancelled', 'closed'])('a run ends at once when it is %s', async (how) => {
  const { film, picture, noise, generate, page, progress, temp } = await prepareRun('slow');
  const result = generate(film('a.mkv', ...picture, ...noise));
  // At 60 percent the program is at work, so the run is ended in its middle and not before it has
  // begun.
  await vi.waitFor(() => expect(progress().at(-1)?.percent).toBe(60), 10_000);
  if (how === 'closed') page.window.destroy();
  else await page.request('cancel-auto-captions');
  expect(await result).toEqual({ success: false, canceled: true });
  expect(readdirSync(temp)).toEqual([]);
});

/** Answers what the program believes to be an HTTPS address. */
async function serve(
  answer: RequestListener,
  env: Record<string, string> = { QUILLARY_WHISPER_MODEL_URL: 'https://models.example/' },
) {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await new Promise((resolve) => server.once('listening', resolve));
  onTestFinished(() => {
    // Some answers are never ended, and close alone would wait for their connections.
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  // Only the path of the address is kept, so whatever host is asked for, the local server answers.
  // The program itself still sees the full address and can refuse one without HTTPS.
  const app = start(
    ((url: URL, ...rest: [object, () => void]) =>
      get(`http://127.0.0.1:${port}${url.pathname}`, ...rest)) as typeof https.get,
    env,
  );
  const model = join(app.directories.userData, 'whisper/ggml-small.bin');
  return {
    ...app,
    model,
    events: () => app.page.received('whisper-small-model-download-progress').flat(),
  };
}

test('the speech model is downloaded once, for all who ask', async () => {
  let requests = 0;
  const { page, model, events } = await serve((request, response) => {
    // The first path has no number and counts as hop 0. Hops 0 to 4 each lead one further, so five
    // redirects must be followed before /5 sends the model.
    const hop = Number(request.url?.slice(1)) || 0;
    if (hop < 5) response.writeHead(302, { location: `/${hop + 1}` }).end();
    else {
      requests++;
      // Four of eight bytes come at once, which makes 50 percent, and the rest 50 ms later. Only
      // this last hop is counted, so one request means that both callers shared a transfer.
      response.writeHead(200, { 'content-length': 8 }).write('lmgg');
      setTimeout(() => response.end('1234'), 50);
    }
  });
  const download = () => page.request('download-whisper-small-model');
  expect(await Promise.all([download(), download()])).toMatchObject([
    { success: true, path: model },
    { success: true, path: model },
  ]);
  expect(requests).toBe(1);
  expect(readFileSync(model, 'latin1')).toBe('lmgg1234');
  expect(events().map(({ progress }) => progress)).toContain(50);
  expect(events().at(-1)).toEqual({ status: 'downloaded', progress: 100, path: model });
  expect(await download()).toMatchObject({ alreadyDownloaded: true });
  expect(await page.request('delete-whisper-small-model')).toEqual({ success: true });
  expect(await page.request('get-whisper-small-model-status')).toMatchObject({ exists: false });
});

// Each row holds a name, the server's answer and a part of the expected complaint. Two rows write
// to the bare socket, since Node.js would otherwise send a proper head and mark the end of the
// body. The login page does get a length from Node.js, so it is its content that is refused. The
// last row announces 2 ** 52 bytes, about 4.5 million gigabytes.
test.each<[string, RequestListener, string]>([
  [
    'a broken connection',
    (_, response) => {
      // Promises 1000 bytes, but sends 4 before the line is cut.
      response.writeHead(200, { 'content-length': 1000 }).write('lmgg');
      setTimeout(() => response.destroy(), 20);
    },
    'connection broke off',
  ],
  [
    'an end that nobody has announced',
    (_, response) => response.socket!.end('HTTP/1.1 200 OK\r\nConnection: close\r\n\r\nlmgg'),
    'doesn’t tell where the speech model ends',
  ],
  ['an answer that is none', (_, response) => response.socket!.end('Hi!\r\n'), 'can’t be reached'],
  ['no such file', (_, response) => response.writeHead(404).end('no'), 'failed with status 404'],
  ['a page that asks for a login', (_, response) => response.end('<html>'), 'not a speech model'],
  [
    'a circle',
    (_, response) => response.writeHead(302, { location: '/' }).end(),
    'Too many redirects',
  ],
  [
    'an open line',
    (_, response) => response.writeHead(302, { location: 'http://a.example/' }).end(),
    'only taken over HTTPS',
  ],
  [
    'a model as large as the disk',
    (_, response) => response.writeHead(200, { 'content-length': 2 ** 52 }).write('lmgg'),
    'The disk is full',
  ],
])('%s leaves no model', async (_, answer, reason) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { page, model, events } = await serve(answer);
  const error = expect.stringContaining(reason);
  expect(await page.request('download-whisper-small-model')).toEqual({ success: false, error });
  expect(events().at(-1)).toEqual({ status: 'error', progress: 0, path: null, error });
  expect(existsSync(model) || existsSync(`${model}.download`)).toBe(false);
});

test('a server that can’t be asked is told apart from a missing network', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const server = createServer().listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await new Promise((resolve) => server.once('listening', resolve));
  const { port } = server.address() as AddressInfo;
  const ask = async (QUILLARY_WHISPER_MODEL_URL: string) => {
    // Without a replaced get, real connections are tried. Names under .invalid never resolve, port
    // 1 is expected to have no listener, and the third address is the plain HTTP server above,
    // which can't answer a TLS handshake.
    const { page } = start(undefined, { QUILLARY_WHISPER_MODEL_URL });
    return (await page.request('download-whisper-small-model')).error;
  };
  expect(await ask('https://models.invalid/')).toContain('no internet connection');
  expect(await ask('https://127.0.0.1:1/')).toContain('can’t be reached');
  // It answers, but not in the way of a secure server.
  expect(await ask(`https://127.0.0.1:${port}/`)).toContain('isn’t secure');
});

test('nothing else takes the place of the model that was tried', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  // The empty env sets no model address of its own. The same eight bytes are accepted in the
  // download test, where one is set; here they must be refused, although they arrive whole and
  // begin alike.
  const { page, model } = await serve((_, response) => response.end('lmgg1234'), {});
  expect(await page.request('download-whisper-small-model')).toMatchObject({
    success: false,
    error: expect.stringContaining('not a speech model'),
  });
  expect(existsSync(model) || existsSync(`${model}.download`)).toBe(false);
});

test('a download can be cancelled, and begun anew at once', async () => {
  let rest: string | null = null;
  const { page, model, events } = await serve((_, response) => {
    // 400 of 1000 bytes make 40 percent. The first answer stays open, as rest is still null when
    // it is handled; the second gets the other 600 and is complete.
    response.writeHead(200, { 'content-length': 1000 }).write('lmgg'.repeat(100));
    if (rest) response.end(rest);
  });
  const result = page.request('download-whisper-small-model');
  await vi.waitFor(() => expect(events().at(-1)?.progress).toBe(40));
  rest = 'lmgg'.repeat(150);
  await page.request('cancel-whisper-small-model-download');
  // Asked for before the first result is awaited, so the old download may still be clearing up.
  // That must not take away the partial file of the new one.
  const next = page.request('download-whisper-small-model');
  expect(await result).toEqual({ success: false, canceled: true });
  expect(await next).toEqual({ success: true, path: model });
  expect(events().at(-1)?.status).toBe('downloaded');
  expect(existsSync(`${model}.download`)).toBe(false);
});
