// @vitest-environment jsdom
import { setTimeout } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import type { AutoCaptionResult } from '../../../bridge/records/captions';
import { createTestDocument } from '../document/testing';
import { createTimelineProjection } from '../document/timelineProjection';
import { createAutoCaptionController } from './autoCaptions';

afterEach(() => {
  // The bridge is a global, so one test's mocks would answer in the next if it stayed.
  globalThis.quillaryBridge = undefined;
});

const cue = { id: 'caption-1', startMs: 0, endMs: 900, text: 'Hello' };

const made = 'Generated 1 caption cues from the microphone audio sidecar.';

/**
 * Opens a document with the recording `/v/a.mp4` and a bridge that answers a caption request with
 * `result`. Notices of all four kinds land in one list, so comparing `toasts` as a whole also
 * shows that nothing else was reported. A test that is to get as far as the bridge must set a
 * model path first.
 */
function openCaptions(result: AutoCaptionResult = { success: true, cues: [cue], message: made }) {
  const { main, stores, controller, toasts } = createTestDocument();
  const generateAutoCaptions = vi.fn(async () => result);
  globalThis.quillaryBridge = { ...main.bridge, generateAutoCaptions };
  stores.project.setState({ videoSourcePath: '/v/a.mp4' });
  const toast = (text: string) => toasts.push(text);
  const captions = createAutoCaptionController(
    {
      stores,
      notify: { success: toast, error: toast, info: toast, warning: toast },
    },
    controller,
    createTimelineProjection(stores),
  );
  return { main, stores, controller, toasts, captions, generateAutoCaptions };
}

test('new captions replace the old ones and are switched on', async () => {
  const { stores, captions, generateAutoCaptions, toasts } = openCaptions();
  stores.ui.setState({ whisperModelPath: '/m/small.bin' });
  // This caption has the same span as the new one. It was there before the run began, so it
  // doesn't count as written meanwhile and has to give way.
  stores.timeline.setState({ autoCaptions: [{ ...cue, id: 'old' }] });
  const cancelCaptionEdit = vi.fn();
  stores.parts.videoPlaybackRef.current = { cancelCaptionEdit } as never;
  // Both calls start in the same turn. The first sets `isGeneratingCaptions` before it waits for
  // anything, so the second returns at once and the bridge is asked a single time.
  await Promise.all([captions.handleGenerateAutoCaptions(), captions.handleGenerateAutoCaptions()]);
  expect(generateAutoCaptions.mock.calls).toEqual([
    [{ videoPath: '/v/a.mp4', whisperModelPath: '/m/small.bin', language: 'auto' }],
  ]);
  expect(stores.timeline.getState()).toMatchObject({
    autoCaptions: [{ text: cue.text }],
    autoCaptionSettings: { enabled: true },
  });
  expect(stores.ui.getState().isGeneratingCaptions).toBe(false);
  expect(toasts).toEqual([made]);
  // One that is being edited must not write its words over them.
  expect(cancelCaptionEdit).toHaveBeenCalled();
});

// Three captions lie at 0–900, 1000–1900 and 2000–2900 ms, and the run hears `Heard` at each of
// these places. Meanwhile the second is rewritten, and the third is selected while a text field
// has the focus. Both keep their place, so of the new cues only the one at 0 ms gets in.
test('what is written while captions are made stays, and is never interrupted', async () => {
  const cues = [0, 1000, 2000].map((startMs) => {
    return { ...cue, id: `old-${startMs}`, startMs, endMs: startMs + 900 };
  });
  const { stores, captions, generateAutoCaptions } = openCaptions();
  const { timeline, project, ui } = stores;
  ui.setState({ whisperModelPath: '/m/small.bin' });
  timeline.setState({ autoCaptions: cues });
  generateAutoCaptions.mockImplementationOnce(async () => {
    project.setState({ hasTypedText: true });
    return { success: true, cues: cues.map((old) => ({ ...old, text: 'Heard' })) };
  });
  const generated = captions.handleGenerateAutoCaptions();
  // One turn of the timers lets the bridge answer. The captions must still be the very same array
  // then, because `hasTypedText` holds the finished result back.
  await setTimeout();
  expect(timeline.getState().autoCaptions).toBe(cues);
  const [first, second, third] = cues;
  // The second caption becomes a new object, by which the controller tells it from those of the
  // start. The third stays the same object and is kept only because of the selection and the
  // focus.
  timeline.setState({
    autoCaptions: [first!, { ...second!, text: 'Typed' }, third!],
    selectedCaptionId: third!.id,
  });
  // The cursor stands in its text.
  document.body.appendChild(document.createElement('textarea')).focus();
  project.setState({ hasTypedText: false });
  await generated;
  const { autoCaptions } = timeline.getState();
  expect(autoCaptions.map(({ text }) => text)).toEqual(['Heard', 'Typed', 'Hello']);
  expect(new Set(autoCaptions.map(({ id }) => id)).size).toBe(3);
});

test('a failure leaves the captions as they were', async () => {
  const { stores, captions, toasts } = openCaptions({ success: false, error: 'Error: No speech' });
  stores.timeline.setState({ autoCaptions: [cue] });
  // Without a model this run ends before it asks the bridge, so only the second one gets to the
  // failure. The expected notice also shows that the leading `Error: ` is cut off.
  await captions.handleGenerateAutoCaptions();
  stores.ui.setState({ whisperModelPath: '/m/small.bin' });
  await captions.handleGenerateAutoCaptions();
  expect(toasts).toEqual(['Select a Whisper model or download the small model first', 'No speech']);
  expect(stores.timeline.getState().autoCaptions).toEqual([cue]);
});

test('a run that hears nobody keeps the captions that are there', async () => {
  // Success with an empty list is a case of its own: written like any other result, it would wipe
  // out the captions.
  const { stores, captions, toasts } = openCaptions({ success: true, cues: [] });
  stores.ui.setState({ whisperModelPath: '/m/small.bin' });
  stores.timeline.setState({ autoCaptions: [cue] });
  await captions.handleGenerateAutoCaptions();
  expect(stores.timeline.getState().autoCaptions).toEqual([cue]);
  expect(toasts).toEqual(['No speech was heard. Your captions are as they were.']);
});

test('the program that listens is built when it is missing, and then used', async () => {
  const { stores, captions, generateAutoCaptions, toasts } = openCaptions();
  // Only the first request gets this answer. The one that follows the build falls back to the
  // result of `openCaptions`.
  generateAutoCaptions.mockResolvedValueOnce({ success: false, canInstallRuntime: true });
  const installWhisperRuntime = vi.fn(async () => ({ success: true as const }));
  Object.assign(globalThis.quillaryBridge!, { installWhisperRuntime });
  stores.ui.setState({ whisperModelPath: '/m/small.bin' });
  await captions.handleGenerateAutoCaptions();
  expect(stores.ui.getState().isCaptionRuntimeMissing).toBe(true);
  expect(toasts).toEqual([]);
  await captions.handleBuildWhisperRuntime();
  expect(installWhisperRuntime).toHaveBeenCalledOnce();
  expect(stores.ui.getState().isCaptionRuntimeMissing).toBe(false);
  expect(stores.timeline.getState().autoCaptions).toMatchObject([{ text: cue.text }]);
});

test('captions never reach a document that was opened meanwhile', async () => {
  const { main, stores, controller, captions, generateAutoCaptions } = openCaptions();
  const cancelAutoCaptions = vi.fn(async () => {});
  const own = { ...cue, text: 'Mine' };
  // It uses the same recording.
  main.addProject('/p/other.quillary', '/v/a.mp4', { autoCaptions: [own] });
  const openOther = () => controller.openActions.handleOpenProjectFromLibrary('/p/other.quillary');
  stores.project.setState({ lastSavedSnapshot: controller.status.currentProjectSnapshot });
  stores.ui.setState({ whisperModelPath: '/m/small.bin' });
  // The bridge still answers with cues after the other project has opened, as if cancelling came
  // too late. They are dropped because the document's id has changed; the path of the video is the
  // same in both.
  generateAutoCaptions.mockImplementationOnce(async () => {
    await openOther();
    return { success: true, cues: [cue] };
  });
  const installWhisperRuntime = vi.fn(async () => {
    await openOther();
    return { success: true as const };
  });
  Object.assign(globalThis.quillaryBridge!, { cancelAutoCaptions, installWhisperRuntime });
  await captions.handleGenerateAutoCaptions();
  expect(stores.timeline.getState().autoCaptions).toEqual([own]);
  expect(cancelAutoCaptions).toHaveBeenCalled();
  await captions.handleBuildWhisperRuntime();
  expect(stores.timeline.getState().autoCaptions).toEqual([own]);
  // The build opened the project anew, and even the same project counts as another document then.
  // So the captions weren't asked for a second time.
  expect(generateAutoCaptions).toHaveBeenCalledOnce();
});

test('deleting the small model keeps a model that was chosen elsewhere', async () => {
  const { stores, captions } = openCaptions();
  globalThis.quillaryBridge = { deleteWhisperSmallModel: async () => ({ success: true }) };
  stores.ui.setState({ whisperModelPath: '/mine.bin', downloadedWhisperModelPath: '/small.bin' });
  await captions.handleDeleteWhisperSmallModel();
  expect(stores.ui.getState().whisperModelPath).toBe('/mine.bin');
  stores.ui.setState({ whisperModelPath: '/small.bin', downloadedWhisperModelPath: '/small.bin' });
  await captions.handleDeleteWhisperSmallModel();
  expect(stores.ui.getState().whisperModelPath).toBeNull();
});
