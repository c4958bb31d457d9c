import { expect, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import { openScreenRecorder } from './openScreenRecorder';

/** What the browser has for recording. The thread that mixes the sound answers when the test says so. */
const { recorders, mixers } = vi.hoisted(() => {
  // `vi.hoisted` runs before the imports, so the globals are replaced by the time the recorder's
  // modules load.
  const recorders: Recorder[] = [];
  const mixers: Mixer[] = [];
  class Track extends EventTarget {
    readyState = 'live';
  }
  class Stream {
    getTracks = () => [new Track()];
    getVideoTracks = this.getTracks;
    getAudioTracks = this.getTracks;
  }
  class Recorder extends EventTarget {
    static isTypeSupported = () => true;
    state = 'recording';
    mimeType = 'video/webm';
    start = () => void recorders.push(this);
    pause() {
      this.state = 'paused';
    }
  }
  class Mixer extends EventTarget {
    asked: string[] = [];
    postMessage = ({ name }: { name: string }) => void this.asked.push(name);
    place = mixers.push(this);
    answer = () => this.dispatchEvent(new MessageEvent('message', { data: { name: 'done' } }));
  }
  vi.stubGlobal('MediaStreamTrackGenerator', Track);
  vi.stubGlobal('MediaStreamTrackProcessor', Object);
  vi.stubGlobal('MediaStream', Stream);
  vi.stubGlobal('MediaRecorder', Recorder);
  vi.stubGlobal('Worker', Mixer);
  // Calls the listener at once, so measuring the picture doesn't wait for its time limit.
  const addEventListener = (_: string, listener: () => void) => listener();
  // A width of 0 gives no picture size, which leads `openRecorder` past `TakeRecorder` to the
  // stubbed `MediaRecorder`.
  const video = { videoWidth: 0, canPlayType: () => 'probably', addEventListener };
  vi.stubGlobal('document', { createElement: () => video });
  return { recorders, mixers };
});

async function record(pictureLost = new Promise<void>(() => {})) {
  const capture = { stream: new MediaStream(), hold: async () => {}, pictureLost };
  const openDesktopStream = async () => capture;
  globalThis.quillaryBridge = { openDesktopStream } as unknown as Partial<Bridge>;
  const sound = { systemAudioEnabled: true, microphoneEnabled: false } as never;
  const onEnded = vi.fn();
  const source = { id: 'window:7', name: 'Notes' };
  // With the pointer shown, the recorder never asks the bridge to hide it, which this bridge
  // couldn't do.
  const recorder = await openScreenRecorder(source, sound, onEnded, true);
  await recorder.start('recording-1');
  return { recorder, onEnded };
}

test('a picture that is lost ends its own recording, and not the next one', async () => {
  let lose = () => {};
  const losing = () =>
    new Promise<void>((resolve) => {
      lose = resolve;
    });
  const running = await record(losing());
  lose();
  await vi.waitFor(() => expect(running.onEnded).toHaveBeenCalledOnce());

  const { recorder, onEnded } = await record(losing());
  recorder.cancel();
  lose();
  // Lets pending promise callbacks run first; otherwise the check would pass before `onEnded` had
  // a chance to be called.
  await new Promise((resolve) => setTimeout(resolve));
  expect(onEnded).not.toHaveBeenCalled();
});

test('a recording is paused once it has the sound until then', async () => {
  const { recorder } = await record();
  const pausing = recorder.pause();
  await new Promise((resolve) => setTimeout(resolve));
  expect(mixers.at(-1)!.asked).toContain('pause');
  // The mixer has been asked but hasn't answered, so the recorder must still be running.
  expect(recorders.at(-1)!.state).toBe('recording');
  mixers.at(-1)!.answer();
  await pausing;
  expect(recorders.at(-1)!.state).toBe('paused');
});
