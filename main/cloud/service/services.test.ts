/*
 * Runs the calls for scripts, articles, playlists, profiles, voices and downloads against a test
 * service, mostly through a signed-in connection with one uploaded recording. `interrupt` puts a
 * failure or a made-up reply in the way of the next matching requests, and `count` and `requests`
 * show what reached the service. Many tests therefore depend on the order of their lines: an
 * interruption must be set just before the call that is to meet it, and counts include the
 * requests made earlier in the test.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isSpoken, voiceoverVersion } from '../../../bridge/records/cloudDocuments';
import { connectToTestService } from '../testing';
import { profileFromTokenClaims } from './accountCalls';
import { wordsOf } from './documents';
import { isAllowedCdnUrl, narrationFileName } from './downloads';
import { createScriptCalls } from './scriptCalls';
import { normalizeVoiceCatalog } from './voices';

async function signedIn() {
  const { start, openServices, credentials, clock, ...rest } = await connectToTestService();
  const connection = start();
  await connection.account.signIn(credentials());
  const { api } = connection;
  // Asking for an upload address is enough to create the project 'Tour'; no file is sent. The
  // recording has no script or article yet, which several tests rely on.
  const { sessionId } = (
    (await api.request('/api/session/user-video-upload/presigned-url', {
      body: { projectName: 'Tour', fileName: 'tour.mp4' },
    })) as { data: { sessionId: string } }
  ).data;
  const services = openServices(connection);
  return { ...rest, clock, api, services, sessionId };
}

test('a script is read, saved, spoken and translated', async () => {
  const { services, sessionId, service } = await signedIn();
  expect(await services.getInstructions(sessionId)).toBeNull();
  // Fails while the script is read, before `payOnce` is asked.
  await expect(services.generateSpeech(sessionId)).rejects.toMatchObject({ code: 'NOT_FOUND' });

  const narration = { clipName: 'video', narrations: [{ start: 0, end: 5, text: 'Hello' }] };
  const script = { language: 'en', narrations: [narration], unknownField: 7 };
  // `unknownField` has to survive saving, and translating below, though nothing here knows it.
  expect(await services.saveInstructions(sessionId, script, 'Typed')).toEqual(script);
  expect(service.requests.at(-1)?.body).toMatchObject({ changeSummary: 'Typed', isUserEdit: true });
  const spoken = await services.generateSpeech(sessionId, { clipName: 'video' });
  expect(spoken.narrations?.[0]).toMatchObject({ scriptStatus: 'speech-generated' });
  const translated = await services.translateVideo(sessionId, 'es', spoken);
  expect(translated).toMatchObject({ language: 'es', unknownField: 7 });

  // The empty reply replaces the work, as `isDone` isn't set. `generateSpeech` finds no script in
  // it and reads the stored one, which is still the translation.
  service.interrupt('/api/generate-speech', { status: 200, body: {} });
  expect(await services.generateSpeech(sessionId)).toEqual(translated);
});

test('paid work whose answer can’t be read is fetched, and not paid for again', async () => {
  const { services, sessionId, service } = await signedIn();
  const script = { narrations: [{ narrations: [{ start: 0, end: 5, text: 'Hello' }] }] };
  await services.saveInstructions(sessionId, script, '');
  // With `isDone` the service does the work, but the JSON of its answer breaks off in the middle,
  // so the voiceover can only be had by reading the script.
  const half = { status: 200, body: Buffer.from('{ "data": { "upda'), isDone: true };
  service.interrupt('/api/generate-speech', half);
  const spoken = await services.generateSpeech(sessionId);
  expect(spoken.narrations?.[0]).toMatchObject({ scriptStatus: 'speech-generated' });
  // Another window, which hasn't heard of it.
  expect(await services.generateSpeech(sessionId)).toEqual(spoken);
  const placed = voiceoverVersion(spoken);
  // Naming the voiceover it has is what makes this a wish for a new one: `find` passes over that
  // version, and a second order is placed. The count of 2 below is this one and the first.
  const another = await services.generateSpeech(sessionId, { placed });
  expect(voiceoverVersion(another)).not.toBe(placed);
  expect(service.count('generate-speech')).toBe(2);

  // The first read in this call comes after the translation was ordered, so the 500 hits the
  // fetching of paid work and not the order.
  service.interrupt('GET /api/session', { status: 500 });
  const translated = await services.translateVideo(sessionId, 'es', another);
  expect(translated).toMatchObject({ language: 'es' });
  // The script passed in is still the untranslated one, so the wish is the same as before. The
  // service's words differ from it by now, and `find` returns them without another order.
  expect(await services.translateVideo(sessionId, 'es', another)).toEqual(translated);
  expect(service.count('translate')).toBe(1);

  // A bare 502 with the work done: the article has to be fetched. The same is then tried for a
  // chat and a translation, each building on the result before.
  service.interrupt('generate-article', { status: 502, isDone: true });
  const article = await services.generateArticle(sessionId);
  service.interrupt('/api/article/chat', { status: 502, isDone: true });
  const { article: revised } = await services.chatArticle(sessionId, 'Shorter', article);
  expect(revised.title).toBe('Tour (revised)');
  service.interrupt('/article/translate', { status: 502, isDone: true });
  const german = await services.translateArticle(sessionId, 'de', revised);
  expect(german.title).toBe('[de] Tour (revised)');
});

test('the voiceover that a translated script still names isn’t taken for its own', async () => {
  const { services, api, sessionId } = await signedIn();
  await services.saveInstructions(sessionId, { narrations: [{ narrations: [] }] }, '');
  const spoken = await services.generateSpeech(sessionId);
  expect(isSpoken(await services.translateVideo(sessionId, 'es', spoken))).toBe(true);
  // This `payOnce` only asks `find`, with the version that the script names at that moment. The
  // translated script counts as spoken, yet its version equals `before`, so the answer is null and
  // a real order would follow.
  const { generateSpeech } = createScriptCalls(api, ({ find, before }) => find(before) as never);
  expect(await generateSpeech(sessionId)).toBeNull();
});

test('work that the service refuses, fails at or never hears of can be ordered again at once', async () => {
  const { services, sessionId, service, userData } = await signedIn();
  // The keys stand for wishes, so an empty list means that the note was taken back and nothing
  // holds up the next order.
  const notedOrders = async () =>
    Object.keys(JSON.parse(await readFile(join(userData, 'quillary-orders.json'), 'utf8')));
  const failed = { error: { code: 'UPSTREAM_FAILURE', message: 'The writer has stumbled' } };
  // Two replies for two orders. The first 502 carries the service's own error and so counts as its
  // answer, unlike the bare 502 in the test about unreadable answers.
  service.interrupt('generate-article', { status: 502, body: failed }, { status: 500 });
  await expect(services.generateArticle(sessionId)).rejects.toThrow('The writer has stumbled');
  expect(await notedOrders()).toEqual([]);
  await expect(services.generateArticle(sessionId)).rejects.toMatchObject({ status: 500 });
  expect(await notedOrders()).toEqual([]);
  service.interrupt('generate-article', { status: 503 });
  await expect(services.generateArticle(sessionId)).rejects.toMatchObject({ status: 503 });
  expect(await notedOrders()).toEqual([]);
  // The line breaks, and stays so for a moment.
  service.interrupt('generate-article', 'hang up');
  // The order loses its answer, and the read that looks for the article fails as well. The call
  // gives up at once, but the note stays, because the service may have done the work.
  service.interrupt('/article', 'hang up');
  await expect(services.generateArticle(sessionId)).rejects.toMatchObject({ code: 'NETWORK' });
  expect(await notedOrders()).toHaveLength(1);
  await service.stop();
  await expect(services.chatArticle(sessionId, 'Shorter', {})).rejects.toMatchObject({
    code: 'NETWORK',
  });
  // Still the note of the article above: the chat, which the stopped service never heard of,
  // leaves none.
  expect(await notedOrders()).toHaveLength(1);
});

test('an article is written, changed and exported', async () => {
  const { services, sessionId, service } = await signedIn();
  expect(await services.getArticle(sessionId)).toBeNull();
  // A 403 reads as no article, just like the missing one above.
  service.interrupt('/article', { status: 403 });
  expect(await services.getArticle(sessionId)).toBeNull();
  await services.saveInstructions(sessionId, { narrations: [] }, '');
  service.interrupt('/api/generate-article', { status: 200, body: {} });
  await expect(services.generateArticle(sessionId)).rejects.toThrow('could not be generated');

  // Succeeds right after the useless reply, so that failure doesn't block the next order.
  const article = await services.generateArticle(sessionId);
  await services.updateArticle(sessionId, { ...article, title: 'Mine' });
  expect(await services.getArticle(sessionId)).toMatchObject({ title: 'Mine' });
  const { reply, article: revised } = await services.chatArticle(sessionId, 'Shorter', article);
  expect([reply, revised.title]).toEqual(['Done: Shorter', 'Tour (revised)']);
  const url = await services.exportArticle(sessionId, 'md');
  expect(new TextDecoder().decode(await services.fetchExport(url))).toContain('# Tour (revised)');
});

test('what is broken in a document is left out, and what nobody here reads stays', async () => {
  const { services, sessionId, service } = await signedIn();
  const step = { text: 'Press', textContent: [null, { text: 5, style: 'bold' }], screenshotUrl: 7 };
  const body = { title: {}, intro: 'Hi', outro: null, segments: [null, step], version: null };
  service.interrupt('/article', { status: 200, body });
  // Broken entries drop out of their lists, while a broken field only drops out of its object: the
  // null in `textContent` is gone, but the piece with text 5 stays as an empty object. `version`
  // is kept even though it is null.
  expect(await services.getArticle(sessionId)).toEqual({
    segments: [{ text: 'Press', textContent: [{}] }],
    version: null,
  });
  const narrations = [{ voiceId: null, clipId: 7, narrations: [null, { start: 1, text: null }] }];
  service.interrupt('/instructions', { status: 200, body: { narrations: ['', ...narrations] } });
  expect(await services.getInstructions(sessionId)).toEqual({
    narrations: [{ voiceId: null, clipId: 7, narrations: [{ start: 1 }] }],
  });
});

test('one version of a document is told from the next by all that can be seen in it', () => {
  const segments = [{ text: 'Press', style: 'paragraph' }, { text: 'Wait' }];
  const seen = wordsOf({ title: 'Tour', segments });
  // A version number and the order of the fields make no difference; the order and the style of
  // the segments do.
  expect(wordsOf({ version: 2, segments, title: 'Tour' })).toEqual(seen);
  expect(wordsOf({ title: 'Tour', segments: segments.toReversed() })).not.toEqual(seen);
  const [first, second] = segments;
  const asList = { title: 'Tour', segments: [{ ...first, style: 'bullets' }, second] };
  expect(wordsOf(asList)).not.toEqual(seen);
});

test('a video is put into a playlist of the website', async () => {
  const { services, sessionId } = await signedIn();
  await expect(services.createPlaylist('   ')).rejects.toThrow('1–500');
  await expect(services.createPlaylist('x'.repeat(501))).rejects.toThrow('1–500');
  // The blanks around the name are cut off, and a description of blanks alone becomes null.
  const playlist = await services.createPlaylist(' Tours ', ' ');
  expect(playlist).toMatchObject({ name: 'Tours', description: null, recordingCount: 0 });
  await services.addToPlaylist(playlist.id, sessionId);
  await expect(services.addToPlaylist(playlist.id, 'another')).rejects.toThrow('not on Quillary');
  expect(await services.listPlaylists()).toMatchObject([{ name: 'Tours', recordingCount: 1 }]);
  expect(await services.listStudioProjects()).toMatchObject([{ name: 'Tour', sessionId }]);
});

test('who the user is can be told without the company, but not without a valid token', async () => {
  const { services, service } = await signedIn();
  const profile = { name: 'Demo account', email: 'demo@quillary.example' };
  expect(await services.getProfile()).toMatchObject({ ...profile, companyName: 'Quillary Demo' });
  service.interrupt('/graphql', { status: 500 });
  expect(await services.getProfile()).toMatchObject({ ...profile, companyName: null });
  const errors = [{ message: 'JWT expired', extensions: { code: 'invalid-jwt' } }];
  // The error arrives with status 200, so it has to be recognised by the code in the body. The
  // call then succeeds with a new token, unlike after the 500 above, which costs the company name.
  service.interrupt('/graphql', { status: 200, body: { errors } });
  // The database takes a new token, as the service does.
  expect(await services.getProfile()).toMatchObject({ companyName: 'Quillary Demo' });
  // With both tokens changed on the service's side, the old refresh token can't get a new access
  // token either.
  Object.assign(service.state, { accessToken: 'another', refreshToken: 'another' });
  await expect(services.getProfile()).rejects.toMatchObject({ status: 401, code: 'UNAUTHORIZED' });
  expect(profileFromTokenClaims({ name: ' Ann ', email: 'a@b@c' })).toEqual({
    name: 'Ann',
    email: null,
  });
});

test('voices are asked for once an hour, and old or broken ones are left out', async () => {
  const { services, service, clock } = await signedIn();
  const { voices } = await services.voices();
  await services.voices();
  expect([voices.length, service.count('/cdn/voices.json')]).toEqual([4, 1]);
  // Exactly one hour is already too old. The failed request isn't remembered, so the next call
  // asks again: 1 + 1 + 1 = 3 requests.
  clock.now += 60 * 60 * 1000;
  service.interrupt('/cdn/voices.json', { status: 503 });
  await expect(services.voices()).rejects.toThrow('Cannot load voices.');
  await services.voices();
  expect(service.count('/cdn/voices.json')).toBe(3);

  const file = {
    languageNames: { de: 'German', xx: 5 },
    voices: [null, { id: ' ' }, { id: 'old', isLegacy: true }, { id: 'a', isDefault: 'true' }],
  };
  // Null, a blank id and a legacy voice drop out. The one left is named after its id, and the text
  // 'true' doesn't count as true.
  expect(normalizeVoiceCatalog(file)).toMatchObject({
    languageNames: { de: 'German' },
    voices: [{ id: 'a', name: 'a', language: 'multi', isDefault: false }],
  });
});

test('a narration is saved whole or not at all, and only from the service', async () => {
  const { services, service, userData } = await signedIn();
  const folder = join(userData, 'quillary-media', 'session');
  const file = await services.downloadAudio('voices.json', folder, '../../narration 1.wav');
  // The folders in the wanted name are dropped, the blank becomes an underscore and the ending
  // becomes .mp3, so the file lands directly in `folder`.
  expect(file).toBe(join(folder, 'narration_1.mp3'));
  expect(JSON.parse(await readFile(file, 'utf8'))).toHaveProperty('voices');

  service.interrupt('/cdn', { status: 404 }, 'hang up');
  await expect(services.downloadAudio('a.mp3', folder, 'b')).rejects.toThrow('Audio download');
  await expect(services.downloadAudio('a.mp3', folder, 'b')).rejects.toMatchObject({
    code: 'NETWORK',
  });
  await expect(
    services.downloadAudio('https://elsewhere.example/a.mp3', folder, 'b'),
  ).rejects.toThrow('Unexpected audio location.');
  // Neither the 404, the broken line nor the foreign address has left a file behind, not even a
  // partial one.
  expect(await readdir(folder)).toEqual(['narration_1.mp3']);
  expect(['...', 'a.b.mp3'].map(narrationFileName)).toEqual(['voiceover.mp3', 'a_b.mp3']);
});

// Plain http passes only for the host and port of the configured address, here port 7. The media
// host needs https, is compared without regard to case and must match to its end.
test.each([
  ['http://127.0.0.1:7/files/a.mp3', true],
  ['http://127.0.0.1:8/files/a.mp3', false],
  ['https://MEDIA.quillary.example/a.mp3', true],
  ['http://media.quillary.example/a.mp3', false],
  ['https://media.quillary.example.evil.example/a.mp3', false],
  ['file:///etc/passwd', false],
  ['not an address', false],
])('whether %s may be fetched: %s', (url, isAllowed) => {
  expect(isAllowedCdnUrl(url, 'http://127.0.0.1:7/cdn')).toBe(isAllowed);
});
