/*
 * Tests the live transcriber against a local cloud service, with a fake microphone and recorder
 * but real WebSockets, and the handling of results on its own as plain functions. The tests put
 * their bridge on globalThis and decide when the token arrives, which lets them speak before a
 * connection exists.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startCloudService } from '../../../tests/tools/cloudService';
import { createLiveTranscriber } from './createLiveTranscriber';
import { finalTranscript, NOTHING_HEARD, runningText, takeMessage } from './transcriptResults';

// unstubAllGlobals restores only what stubGlobal replaced. The bridge is assigned directly, so it
// has to be taken away by hand.
afterEach(() => {
  vi.unstubAllGlobals();
  globalThis.quillaryBridge = undefined;
});

/** A microphone whose chunks the test delivers. */
function plugInMicrophone() {
  const track = { stop: vi.fn() };
  const recorders: FakeRecorder[] = [];
  class FakeRecorder extends EventTarget {
    state = 'inactive';
    ondataavailable: (event: { data: unknown }) => void = () => {};
    start() {
      this.state = 'recording';
      // Entered at start and not at construction, so a test that sees a recorder here knows that
      // it is running.
      recorders.push(this);
    }
    pause() {
      this.state = 'paused';
    }
    resume() {
      this.state = 'recording';
    }
    stop() {
      this.state = 'inactive';
      // The transcriber's stop waits for this event and would hang without it.
      this.dispatchEvent(new Event('stop'));
    }
  }
  vi.stubGlobal('MediaRecorder', FakeRecorder);
  vi.stubGlobal('WebSocket', WebSocket);
  vi.stubGlobal('navigator', {
    mediaDevices: { getUserMedia: async () => ({ getTracks: () => [track] }) },
  });
  /** The larger, the longer it takes to be read. */
  const deliver = (size: number) =>
    recorders[0]!.ondataavailable({
      data: {
        size,
        // Takes as many milliseconds as the chunk has bytes, so a chunk of 40 that is delivered
        // first would be ready after one of 5 if both were read at once.
        arrayBuffer: () =>
          new Promise((resolve) => setTimeout(() => resolve(new Uint8Array(size).buffer), size)),
      },
    });
  return { track, recorders, deliver };
}

test('what is said reaches the service in order, from the first word to the last', async () => {
  const service = await startCloudService();
  onTestFinished(service.stop);
  const { track, recorders, deliver } = plugInMicrophone();
  // Replaced once the token is asked for. Until the test calls it, start stays pending and the
  // chunks have to wait.
  let giveToken = () => {};
  const mintDeepgramToken = () =>
    new Promise((resolve) => {
      const wsUrl = `${service.url.replace('http', 'ws')}/speech`;
      giveToken = () => resolve({ ok: true, value: { wsUrl, token: 'secret' } });
    });
  globalThis.quillaryBridge = { quillary: { mintDeepgramToken } as never };
  const transcriber = createLiveTranscriber();
  const heard: string[] = [];
  transcriber.onUpdate((text) => heard.push(text));
  const starting = transcriber.start('usb');
  await expect.poll(() => recorders).toHaveLength(1);
  // Read all at once, these would be ready in the order 1, 5, 30, 40. One after another they take
  // about 76 ms, so the pause of 100 ms below lets them all be waiting before the token comes.
  for (const size of [40, 5, 30, 1]) deliver(size);
  await new Promise((resolve) => setTimeout(resolve, 100));
  giveToken();
  await starting;
  for (let chunk = 0; chunk < 24; chunk += 1) deliver(1);
  await expect.poll(() => heard.at(-1)).toBe('Welcome! Here is what we are going');

  const transcript = await transcriber.stop();
  expect(transcript.text).toBe('Welcome! Here is what we are going');
  expect(transcript.words).toHaveLength(7);
  // The sizes serve as names for the chunks: the service must get the early ones first and in the
  // order in which they were spoken.
  expect(service.sockets.spokenBytes.slice(0, 4)).toEqual([40, 5, 30, 1]);
  expect(track.stop).toHaveBeenCalled();
  // A second stop returns the same transcript and doesn't wait for the recorder again.
  expect(await transcriber.stop()).toEqual(transcript);
});

test('what is said in a pause of the recording stays on this computer', async () => {
  const { recorders } = plugInMicrophone();
  // Without a token no connection is tried, so this test is about the recorder alone.
  const mintDeepgramToken = async () => ({ ok: false });
  globalThis.quillaryBridge = { quillary: { mintDeepgramToken } as never };
  const transcriber = createLiveTranscriber();
  const starting = transcriber.start();
  // Also when the microphone is only being opened.
  transcriber.pause();
  await starting;
  // start had no recorder yet when pause was called, so the recorder must be paused as soon as it
  // has begun.
  expect(recorders[0]!.state).toBe('paused');
  transcriber.resume();
  expect(recorders[0]!.state).toBe('recording');
  transcriber.pause();
  expect(recorders[0]!.state).toBe('paused');
  await transcriber.stop();
});

test('words that the service is not sure of are shown and not kept', () => {
  const message = (transcript: string, is_final: boolean, words: object[] = []) =>
    JSON.stringify({
      type: 'Results',
      is_final,
      channel: { alternatives: [{ transcript, words }] },
    });
  // The last word has no start time and must be dropped, since it couldn't be placed in the
  // recording.
  const words = [
    { word: 'a', punctuated_word: 'A.', start: 1, end: 2 },
    { word: 'b', punctuated_word: '', start: 2, end: 3 },
    { word: 'c' },
  ];
  // Each message is applied to the results of the one before. The first guess 'a' gives way to the
  // final 'A. b'; the text that isn't JSON and the binary message change nothing; 'more' stays a
  // guess.
  const results = [
    message('a', false),
    message('A. b', true, words),
    message('', true, [{ word: 'd', start: 3, end: 4 }]),
    'no JSON',
    new ArrayBuffer(1),
    message('more', false),
  ].reduce(takeMessage, NOTHING_HEARD);
  // The guess 'more' is in the running text but not in the final transcript, which is built from
  // final segments alone.
  expect(runningText(results)).toBe('A. b more');
  expect(finalTranscript(results)).toEqual({
    text: 'A. b',
    words: [
      { word: 'A.', start: 1, end: 2 },
      { word: 'b', start: 2, end: 3 },
      { word: 'd', start: 3, end: 4 },
    ],
  });
});
