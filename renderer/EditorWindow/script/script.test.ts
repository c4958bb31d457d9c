// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import type { AccountState, CloudResult, ProjectLink } from '../../../bridge/records/cloud';
import {
  type InstructionsDocument,
  voiceoverVersion,
} from '../../../bridge/records/cloudDocuments';
import { createCloudAccount } from '../../account/createCloudAccount';
import type { ClipRegion } from '../../project/types';
import { DEFAULT_EDITOR_PREFERENCES } from '../document/editorPreferences';
import { createFakeMainProcess } from '../document/testing';
import { createEditor } from '../editor/createEditor';
import { createAiVoiceover } from './createAiVoiceover';
import { computeLayoutSignature, isScriptStale } from './scriptLayout';
import { retimeScriptText, scriptText, timeScriptParagraphs } from './scriptText';

let close = () => {};
// The listeners stop while the bridge is still there, so none of them can reach for one that is
// gone.
afterEach(() => {
  close();
  globalThis.quillaryBridge = undefined;
});

const answer = <Value>(value: Value): CloudResult<Value> => ({ ok: true, value });
/**
 * The status is 0 on purpose: a placer that meets 403, 404 or 410 gives up the sound for good, so
 * a test that wants this has to set the status itself.
 */
const refuse = (code: string, message = '', details = {}) => ({
  ok: false as const,
  error: { status: 0, code, message, details },
});
/**
 * The source starts where the clip starts and the speed is 1, so times on the timeline and in the
 * footage are the same unless `more` says otherwise.
 */
const clip = (id: string, startMs: number, endMs: number, more = {}): ClipRegion => ({
  id,
  startMs,
  endMs,
  sourceStartMs: startMs,
  speed: 1,
  ...more,
});
const scriptOf = (text: string): InstructionsDocument => ({
  narrations: [
    { clipName: 'video', clipStart: 0, clipEnd: 10, narrations: [{ start: 0, end: 10, text }] },
  ],
});

/**
 * The same text as the default script, but with the status and the sound's address that a finished
 * voiceover brings.
 */
const spoken: InstructionsDocument = {
  narrations: [
    {
      ...scriptOf('Hello.').narrations![0],
      scriptStatus: 'speech-generated',
      generatedAudioUrl: 'n.mp3',
    },
  ],
};

/** The editor on a recording of ten seconds, with a service that does as it is told. */
async function openEditor(link: ProjectLink | null = null) {
  const main = createFakeMainProcess();
  // Stands for the links kept outside the window. A path without an entry reads as null, while
  // `has` still tells whether a link was ever written for it.
  const links = new Map<string, ProjectLink | null>([['/v/a.mp4', link]]);
  // Does nothing until the account connects and hands over its listener; signIn then calls that
  // listener.
  let announce = (_account: AccountState) => {};
  const service = {
    getAccount: async () => ({ signedIn: true, userId: 'u' }),
    onAccountChanged: (listener: typeof announce) => {
      announce = listener;
      return () => {};
    },
    getWallet: async () => refuse('INTERNAL'),
    getProjectLink: async (path) => links.get(path) ?? null,
    setProjectLink: async (path, changed) => void links.set(path, changed),
    getBackgroundJob: async () => null,
    getLiveTranscript: async () => null,
    onBackgroundJob: () => () => {},
    onProgress: () => () => {},
    uploadForAi: vi.fn<Bridge['quillary']['uploadForAi']>(async () => answer({ sessionId: 'new' })),
    discardProxyRender: async () => {},
    getInstructions: vi.fn<Bridge['quillary']['getInstructions']>(async () =>
      answer(scriptOf('Hello.')),
    ),
    saveInstructions: vi.fn<Bridge['quillary']['saveInstructions']>(async (_, script) =>
      answer(script),
    ),
    translateVideo: vi.fn<Bridge['quillary']['translateVideo']>(async () =>
      answer(scriptOf('Hola.')),
    ),
    getVoices: async () =>
      answer({ defaultVoiceId: 'v', voices: [], languageNames: {}, languageDefaults: {} }),
    generateSpeech: vi.fn<Bridge['quillary']['generateSpeech']>(async () => answer(spoken)),
    downloadNarration: vi.fn<Bridge['quillary']['downloadNarration']>(async () =>
      answer('/media/n.mp3'),
    ),
  } satisfies Partial<Bridge['quillary']>;
  // The fake main process answers for everything but the service.
  globalThis.quillaryBridge = { ...main.bridge, quillary: service as never };
  // Notices of all four kinds end up in one list, so a test can check the last one or that there
  // was none.
  const messages: string[] = [];
  const say = (message: string) => messages.push(message);
  const notify = { success: say, error: say, info: say, warning: say };
  const editor = createEditor({
    notify,
    captureThumbnail: async () => null,
    preferences: DEFAULT_EDITOR_PREFERENCES,
  });
  const open = (sourcePath: string) =>
    editor.project.lifecycle.openBareSource({ sourcePath, isFreshRecording: false });
  await open('/v/a.mp4');
  const { timeline, ui } = editor.stores;
  ui.setState({ duration: 10 });
  // Clip a is muted by the user before there is any voiceover, and b is not. Whatever gives the
  // recorded voice back must therefore end with [true, false], not with both audible.
  timeline.setState({
    clipRegions: [clip('a', 0, 5000, { muted: true }), clip('b', 5000, 10_000)],
  });
  // Replaces the rendering in a copy of the editor, so no video is made and tests can read which
  // clips were to be unmuted for it.
  const renderAiProxy = vi.fn(async () => '/proxy.mp4');
  // Shorter than the film of ten seconds, so that a region's end shows the length of the sound and
  // not that of the film.
  const readDurationMs = vi.fn(async () => 4000);
  const account = createCloudAccount(notify, true);
  const voiceover = createAiVoiceover(
    {
      editor: { ...editor, exporting: { ...editor.exporting, renderAiProxy } },
      account,
      notify,
    },
    readDurationMs,
  );
  const stops = [account.connect(), voiceover.connect()];
  close = () => {
    for (const stop of stops) stop();
  };
  const state = () => voiceover.state.getState();
  // With a link this waits for the script to load. Without one, the poll passes as soon as there
  // are no instructions, which can be before the follower has looked at the video.
  await expect.poll(() => state().instructions !== null).toBe(link !== null);
  const muted = () => timeline.getState().clipRegions.map((region) => region.muted === true);
  /** Somebody else, whose links are others; or nobody. */
  const signIn = (userId: string | null, ownLink: ProjectLink | null = null) => {
    // Written before the change is announced, because the announcement makes the follower read the
    // link again. Left out, the link becomes null, as for an account that has nothing for this
    // video.
    links.set('/v/a.mp4', ownLink);
    announce({ signedIn: userId !== null, userId });
  };
  return {
    signIn,
    editor,
    voiceover,
    service,
    links,
    messages,
    open,
    renderAiProxy,
    readDurationMs,
    state,
    muted,
    timeline,
  };
}

/**
 * It names no userId, like links from before accounts were told apart. The follower fills in the
 * current account, and takes a FORBIDDEN answer to mean that the script is somebody else's.
 */
const linked: ProjectLink = {
  sessionId: 's',
  layoutSignature: 'raw-recording',
  uploadedAt: '',
  narrationAudioRegionIds: [],
  mutedClipIds: [],
};

test('a script belongs to the edit that was sent, whatever has been changed or opened meanwhile', async () => {
  const { voiceover, service, links, open, state, timeline, messages } = await openEditor();
  // Computed before the clips change below, since the stored link has to describe the edit that
  // was uploaded.
  const sent = computeLayoutSignature(timeline.getState().clipRegions);
  let finish = (_result: CloudResult<{ sessionId: string }>) => {};
  service.uploadForAi.mockReturnValueOnce(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  // Not awaited: the upload stays open until finish is called, and the edit and the open video
  // change in between.
  const creating = voiceover.createScript();
  await expect.poll(() => state().phase).toBe('uploading');
  timeline.setState({ clipRegions: [clip('a', 0, 3000)] });
  await open('/v/b.mp4');
  await expect.poll(() => state().phase).toBe('idle');
  finish(answer({ sessionId: 'new' }));
  await creating;
  expect(links.get('/v/a.mp4')).toMatchObject({ sessionId: 'new', layoutSignature: sent });
  // Stricter than a null link: nothing may have been written for the second video at all.
  expect(links.has('/v/b.mp4')).toBe(false);
  expect(state()).toMatchObject({ link: null, instructions: null, phase: 'idle' });
  // Neither belongs to the video that is open now.
  await open('/v/a.mp4');
  await expect.poll(() => state().instructions).not.toBeNull();
  let translate = (_result: CloudResult<InstructionsDocument>) => {};
  service.translateVideo.mockReturnValueOnce(new Promise((resolve) => (translate = resolve)));
  const translating = voiceover.translate('es');
  // Waits for the request itself, so that the translation is really under way when the other video
  // opens.
  await expect.poll(() => service.translateVideo.mock.calls.length).toBe(1);
  await open('/v/b.mp4');
  translate(answer(scriptOf('Hola.')));
  await translating;
  // Covers the whole test: neither the late script nor the late translation may announce itself
  // over another video.
  expect(messages).toEqual([]);
});

test('the service isn’t told what the recorded window was called', async () => {
  const { voiceover, service, open, editor } = await openEditor();
  await open('/v/recording-1798877700000.mp4');
  // Set before the script is created, or there would be no title that could slip into the project
  // name.
  editor.stores.project.setState({ windowTitle: 'My salary' });
  await voiceover.createScript();
  const projectName = expect.stringMatching(/^Recording, \d+ January, /);
  expect(service.uploadForAi).toHaveBeenCalledWith(expect.objectContaining({ projectName }));
});

test('a voiceover mutes the recorded voice, and gives back just what it has muted', async () => {
  const { voiceover, muted, timeline, renderAiProxy, state, messages } = await openEditor(linked);
  await voiceover.generateVoiceover({ replaceOriginalVoice: true });
  expect(messages.at(-1)).toBe('Voiceover added to your timeline');
  const [first] = timeline.getState().audioRegions;
  expect(first).toMatchObject({ startMs: 0, endMs: 4000, audioPath: '/media/n.mp3' });
  // b was muted by the voiceover, a had been muted all along.
  expect(muted()).toEqual([true, true]);

  // Its sound deleted by hand, and a muted clip cut in two.
  const cuts = [0, 2000, 5000, 7000, 10_000];
  // c and d are pieces of a's footage, e and f of b's. The new ids match nothing in mutedClipIds,
  // so only the middle of each piece tells: 1000 and 3500 lie in the remembered span 0 to 5000,
  // 6000 and 8500 don't. That leaves e and f as muted by the voiceover.
  const clipRegions = ['c', 'd', 'e', 'f'].map((id, index) =>
    clip(id, cuts[index]!, cuts[index + 1]!, { muted: true }),
  );
  // With the sound gone, the muting is still put down to the voiceover because every clip is
  // muted; one audible clip would end that.
  timeline.setState({ audioRegions: [], clipRegions });
  await voiceover.createScript();
  expect(renderAiProxy).toHaveBeenLastCalledWith(
    expect.objectContaining({ unmuteClipIds: ['e', 'f'] }),
  );
  // Made again while everything is muted, the voiceover has to carry over what it knew, or c and d
  // would be unmuted along with e and f.
  await voiceover.generateVoiceover({ replaceOriginalVoice: true });
  voiceover.removeVoiceover();
  expect(muted()).toEqual([true, true, false, false]);
  expect(timeline.getState().audioRegions).toEqual([]);
  expect(state().link).toMatchObject({ narrationAudioRegionIds: [] });
});

test('a voiceover that an undo has brought back is the film’s only one, and can be removed again', async () => {
  const { editor, voiceover, muted, timeline } = await openEditor(linked);
  const generate = () => voiceover.generateVoiceover({ replaceOriginalVoice: true });
  await generate();
  // Records the state with the voiceover on the timeline, which is the one the undo has to return
  // to.
  editor.project.history.recordNow();
  voiceover.removeVoiceover();
  expect(muted()).toEqual([true, false]);
  editor.project.history.handleUndo();
  // The link has dropped this region's id on removal, so from here on it is known by its prefix
  // alone.
  expect(timeline.getState().audioRegions).toHaveLength(1);
  await generate();
  // The new sound replaces the restored one instead of lying on a track beside it.
  expect(timeline.getState().audioRegions).toHaveLength(1);

  voiceover.removeVoiceover();
  editor.project.history.handleUndo();
  expect(muted()).toEqual([true, true]);
  // Works a second time because the removal kept mutedClipIds and mutedBefore in the link: b is
  // found again, and a is left out since its middle, 2500, lies in the remembered span.
  voiceover.removeVoiceover();
  expect(timeline.getState().audioRegions).toEqual([]);
  expect(muted()).toEqual([true, false]);
});

test('a voiceover that was cut off doesn’t return beside a newer one', async () => {
  const { editor, voiceover, timeline } = await openEditor(linked);
  const generate = () => voiceover.generateVoiceover({ replaceOriginalVoice: true });
  await generate();
  const [first, second] = timeline.getState().clipRegions;
  const { clipCommands } = editor.editing;
  // The sound runs from 0 to 4000 and so lies wholly over the first clip. It goes with that clip,
  // but is kept among the cut-off regions.
  clipCommands.handleClipDelete(first!.id);
  expect(timeline.getState().audioRegions).toEqual([]);
  await generate();
  // Stretching the second clip back to 0 uncovers the deleted footage, and what was cut off with
  // it would return. Just one region may be there, so the older sound has to be gone from the
  // cut-off ones too.
  clipCommands.handleClipSpanChange(second!.id, { start: 0, end: second!.endMs });
  expect(timeline.getState().audioRegions).toHaveLength(1);
});

test('the recorded voice can be heard again after an undo has muted it', async () => {
  const { editor, voiceover, muted } = await openEditor(linked);
  await voiceover.generateVoiceover({ replaceOriginalVoice: true });
  editor.project.history.recordNow();
  // Unlike a removal, this leaves the sound on the timeline and the link as it is, which is why
  // the same call can find b again after the undo.
  voiceover.setOriginalVoiceMuted(false);
  editor.project.history.handleUndo();
  expect(muted()).toEqual([true, true]);
  voiceover.setOriginalVoiceMuted(false);
  expect(muted()).toEqual([true, false]);
});

test('a voiceover comes to the timeline when it is wanted, and another one only when that one is there', async () => {
  const { editor, voiceover, service, state, messages, timeline, readDurationMs } =
    await openEditor(linked);
  const generate = () => voiceover.generateVoiceover({ replaceOriginalVoice: false });
  // What the latest order named as the voiceover that is already there or of no use; undefined
  // when it named none.
  const placedOnCall = () => service.generateSpeech.mock.lastCall![1]?.placed;
  let speak = (_: CloudResult<InstructionsDocument>) => {};
  service.generateSpeech.mockReturnValueOnce(new Promise((resolve) => (speak = resolve)));
  const cancelled = generate();
  await expect.poll(() => state().phase).toBe('generating');
  // The order goes on without its user: the spoken script is still taken when it comes, but
  // nothing is put on the timeline.
  voiceover.stopWaiting();
  expect(messages.at(-1)).toMatch(/finishes what you asked for, and it is charged/);
  speak(answer(spoken));
  await cancelled;
  // The panel tells that it is ready.
  expect([state().instructions, timeline.getState().audioRegions]).toEqual([spoken, []]);
  // As the link names no version, the spoken script still counts as new, and the next request can
  // place it without another order.
  expect(state().link?.voiceover).toBeUndefined();

  // Fails with status 0, so the sound isn't given up: the first request below fails, and the
  // second downloads it again.
  service.downloadNarration.mockResolvedValueOnce(refuse('NETWORK'));
  await generate();
  await generate();
  // It was paid for, whoever had it made.
  expect(service.generateSpeech).toHaveBeenCalledTimes(1);
  expect(timeline.getState().audioRegions).toHaveLength(1);
  // The voiceover is on the timeline by now, so this orders another one and names the version that
  // it replaces.
  await generate();
  expect(placedOnCall()).toBe(voiceoverVersion(spoken));
  // One undo for each of the two placings.
  editor.project.history.handleUndo();
  editor.project.history.handleUndo();
  expect(timeline.getState().audioRegions).toEqual([]);
  // Nothing is placed, and the script's version is the one the link knows, so a new order goes
  // out. No sound has proved useless yet, hence no `placed`.
  await generate();
  expect(placedOnCall()).toBeUndefined();

  // The service has lost the sound that it names, or it can't be played.
  const { error } = refuse('UPSTREAM_FAILURE');
  const gone = { ok: false as const, error: { ...error, status: 404 } };
  const spoils = [
    () => service.downloadNarration.mockResolvedValueOnce(gone),
    () => readDurationMs.mockResolvedValueOnce(0),
  ];
  // The index serves as audioVersion, so each round has a script of its own, and the second can't
  // pass with the version refused in the first.
  for (const [audioVersion, spoil] of spoils.entries()) {
    const script = { narrations: [{ ...spoken.narrations![0], audioVersion }] };
    service.generateSpeech.mockResolvedValue(answer(script));
    // Without this, `placed` would come from the link of a voiceover on the timeline and not from
    // the one that was refused.
    voiceover.removeVoiceover();
    spoil();
    // The first request meets the spoiled sound and notes its version; the second must order again
    // and name that version, rather than fetch the same sound once more.
    await generate();
    await generate();
    expect(placedOnCall()).toBe(voiceoverVersion(script));
  }

  // A translation still names the sound of the text before.
  const another = { ...spoken.narrations![0], audioVersion: 2 };
  service.translateVideo.mockResolvedValueOnce(answer({ narrations: [another] }));
  await voiceover.translate('es');
  // The link takes over the version that the translation names, so the old sound isn't offered as
  // new and the next request has the new text spoken.
  expect(state().link?.voiceover).toBe(voiceoverVersion({ narrations: [another] }));
});

test('what was typed is saved before the script is replaced, or nothing is replaced', async () => {
  const { voiceover, service, state, messages, open } = await openEditor(linked);
  // The same text as the script is no change, so no draft is kept.
  voiceover.setDraft('Hello.');
  expect(state().draft).toBeNull();
  voiceover.setDraft('Typed.');
  // Refused once only: the first translation stops at the failed save, while the second saves the
  // text and goes on.
  service.saveInstructions.mockResolvedValueOnce(refuse('INTERNAL', 'Out of order'));
  await voiceover.translate('es');
  expect([messages.at(-1), state().draft]).toEqual(['Out of order', 'Typed.']);
  expect(service.translateVideo).not.toHaveBeenCalled();

  await voiceover.translate('es');
  expect(scriptText(service.saveInstructions.mock.lastCall![1])).toBe('Typed.');
  expect([scriptText(state().instructions), state().draft]).toEqual(['Hola.', null]);

  voiceover.setDraft('Left behind.');
  // Leaving the video saves the draft unasked. It has to happen before the follower clears the
  // state, or the text and its session would be gone.
  await open('/v/b.mp4');
  await expect
    .poll(() => scriptText(service.saveInstructions.mock.lastCall![1]))
    .toBe('Left behind.');
  expect(state().instructions).toBeNull();
});

test('what was typed is still there after other videos, also where it could not be saved', async () => {
  const { voiceover, service, state, open } = await openEditor(linked);
  voiceover.setDraft('Typed while offline.');
  // The save on leaving fails, so the text can come back only from the unsaved work kept for its
  // session.
  service.saveInstructions.mockResolvedValueOnce(refuse('NETWORK'));
  await open('/v/b.mp4');
  await expect.poll(() => state().draft).toBeNull();

  // It is opened for a moment only, and its script comes too late for that.
  let answerLate = () => {};
  const script = answer(scriptOf('Hello.'));
  service.getInstructions.mockReturnValueOnce(
    new Promise((resolve) => {
      answerLate = () => resolve(script);
    }),
  );
  // The mock keeps adding to this same array, so its length shows when the follower has asked for
  // the script again.
  const { calls } = service.getInstructions.mock;
  const asked = calls.length;
  await open('/v/a.mp4');
  await expect.poll(() => calls.length).toBe(asked + 1);
  await open('/v/b.mp4');
  await expect.poll(() => state().link).toBeNull();
  // By now a newer load has begun. The late one must stop before it takes the unsaved text,
  // because taking it here would leave nothing for the next visit.
  answerLate();
  await open('/v/a.mp4');
  await expect.poll(() => state().draft).toBe('Typed while offline.');

  await voiceover.saveScript();
  await open('/v/b.mp4');
  await open('/v/a.mp4');
  await expect.poll(() => state().instructions !== null).toBe(true);
  // The follower sets a draft straight after the instructions, without waiting in between. A text
  // that had not been forgotten on saving would therefore be here already.
  expect(state().draft).toBeNull();
});

test('what one account types, begins or awaits isn’t the next one’s, and is there when it comes back', async () => {
  const { voiceover, service, state, links, signIn, timeline, messages, renderAiProxy } =
    await openEditor(linked);
  voiceover.setDraft('Typed by the first.');
  signIn(null);
  // The second account has a session of its own for the same video, so the draft of the first must
  // neither show nor be saved there.
  signIn('second', { ...linked, sessionId: 'other' });
  await expect.poll(() => state().instructions !== null).toBe(true);
  expect(state().draft).toBeNull();
  voiceover.keepDraft();
  expect(service.saveInstructions).not.toHaveBeenCalled();
  // A link from before accounts were told apart leads to the first account's script.
  signIn(null);
  // With a link that names no user, this refusal makes the follower drop the link quietly instead
  // of showing an error.
  service.getInstructions.mockResolvedValueOnce(refuse('FORBIDDEN'));
  signIn('second', linked);
  await expect.poll(() => state().isLinkKnown && state().link === null).toBe(true);
  // The first account's text is kept under this very session. As no script was loaded, the
  // follower returns before taking it, and so it is still there further down.
  expect(state()).toMatchObject({ draft: null, loadError: null });
  signIn(null);
  signIn('u', linked);
  await expect.poll(() => state().draft).toBe('Typed by the first.');

  // Spoken and paid for, but its user has gone.
  await voiceover.saveScript();
  let speak = (_: CloudResult<InstructionsDocument>) => {};
  service.generateSpeech.mockReturnValueOnce(new Promise((resolve) => (speak = resolve)));
  const generating = voiceover.generateVoiceover({ replaceOriginalVoice: true });
  await expect.poll(() => service.generateSpeech.mock.calls.length).toBe(1);
  // The change of account ends the waiting at once, though the service is still speaking.
  signIn(null);
  signIn('second');
  expect(state().phase).toBe('idle');
  speak(answer(spoken));
  await generating;
  expect(timeline.getState().audioRegions).toEqual([]);
  // signIn has set this to null for the second account; the late voiceover may not write the first
  // one's link over it.
  expect(links.get('/v/a.mp4')).toBeNull();
  signIn('u', linked);
  await expect.poll(() => state().instructions !== null).toBe(true);
  await voiceover.generateVoiceover({ replaceOriginalVoice: true });
  expect(timeline.getState().audioRegions).toHaveLength(1);

  // It has muted the recorded voice, which the next account wants written down.
  signIn('second');
  let send = (_: CloudResult<{ sessionId: string }>) => {};
  service.uploadForAi.mockReturnValueOnce(new Promise((resolve) => (send = resolve)));
  const creating = voiceover.createScript();
  await expect.poll(() => state().phase).toBe('uploading');
  // The second account has no link, so it goes by the sound on the timeline and by every clip
  // being muted. Clip a is included, although the user had muted it, because only the first
  // account's link remembers that.
  expect(renderAiProxy).toHaveBeenLastCalledWith(
    expect.objectContaining({ unmuteClipIds: ['a', 'b'] }),
  );
  signIn('u', linked);
  // Counted after the switch, so that just the notices caused by the late upload would show.
  const told = messages.length;
  send(answer({ sessionId: 'new' }));
  await creating;
  // The script is kept for the account that began it, not for the one signed in when the upload
  // ends.
  expect(links.get('/v/a.mp4')).toMatchObject({ sessionId: 'new', userId: 'second' });
  expect(state().link?.sessionId).not.toBe('new');
  expect(messages).toHaveLength(told);
});

test('the script of a video in which nobody speaks is typed', async () => {
  const { voiceover, service, state, links } = await openEditor();
  // The dot in the query matters: the format expected below is mp4, which a search for the last
  // dot of the whole address would miss.
  const details = { sessionId: 'silent', videoUrl: 'https://cdn.example/v.mp4?x=1.2' };
  service.uploadForAi.mockResolvedValueOnce(refuse('NO_SPEECH', 'No speech', details));
  await voiceover.createScript();
  expect(state().manualScript).toEqual(details);
  // noSpeech lets a later visit offer the typing again, where a missing script would otherwise be
  // shown as not ready.
  expect(links.get('/v/a.mp4')).toMatchObject({ sessionId: 'silent', noSpeech: true });
  // Two paragraphs of four characters each share the ten seconds evenly, hence the border at 5.
  voiceover.setDraft('One.\n\nTwo.');
  expect(await voiceover.saveScript()).toBe(true);
  const [sessionId, document] = service.saveInstructions.mock.lastCall!;
  expect(sessionId).toBe('silent');
  expect(document).toMatchObject({
    language: 'en',
    videoDuration: 10,
    narrations: [{ voiceId: 'v', narrations: [{ end: 5 }, { start: 5, end: 10, text: 'Two.' }] }],
    timeline: { clips: [{ media: [{ format: 'mp4' }] }] },
  });
  expect(state()).toMatchObject({ manualScript: null, draft: null });
});

test('a script is spread over its time by the length of its paragraphs', () => {
  // 30 of 40 characters take three quarters of ten seconds, so the first paragraph ends at 7.5.
  expect(timeScriptParagraphs(['x'.repeat(30), 'x'.repeat(10)], 10)).toMatchObject([
    { start: 0, end: 7.5 },
    { start: 7.5, end: 10 },
  ]);
  // The extra field shows that whatever the editor doesn't know survives a change of the text.
  const script = { ...scriptOf(' A  \n'), unknown: 1 };
  expect(retimeScriptText(script, 'One\nline.')).toMatchObject({
    unknown: 1,
    narrations: [
      { scriptStatus: 'edited', narrations: [{ start: 0, end: 10, text: 'One line.' }] },
    ],
  });
  // Blank paragraphs count as no text at all, so an emptied script reads as an empty string.
  expect(scriptText(retimeScriptText(script, ' \n\n '))).toBe('');
});

// A raw recording matches one clip that covers nearly all of it: 100 to 9950 of 10000 passes, an
// end at 9000 doesn't, and two clips are stale even without a gap. Against a stored signature one
// millisecond or another speed is enough to be stale, while muting makes no difference.
test.each([
  ['raw-recording', [], false],
  ['raw-recording', [clip('a', 100, 9950)], false],
  ['raw-recording', [clip('a', 0, 9000)], true],
  ['raw-recording', [clip('a', 0, 5000), clip('b', 5000, 10_000)], true],
  ['0:5000:0:1.000', [clip('a', 0, 5000, { muted: true })], false],
  ['0:5000:0:1.000', [clip('a', 0, 4999)], true],
  ['0:5000:0:1.000', [clip('a', 0, 5000, { speed: 1.25 })], true],
])('a script for %s is out of step with %o: %s', (layoutSignature, clips, isStale) => {
  expect(isScriptStale({ layoutSignature }, clips, 10_000)).toBe(isStale);
});
