import { expect, test, vi } from 'vitest';
import type { Bridge } from '../../../bridge/page';
import { openScreenRecorder } from './openScreenRecorder';

/** What the browser has for recording. The thread that mixes the sound answers when the test says so. */
const { recorders, mixers } = vi.hoisted(() => {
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
  const addEventListener = (_: string, listener: () => void) => listener();
  const video = { videoWidth: 0, canPlayType: () => 'probably', addEventListener };
  vi.stubGlobal('document', { createElement: () => video });
  return { recorders, mixers };
});

test('a recording is paused once it has the sound until then', async () => {
  const capture = {
    stream: new MediaStream(),
    hold: async () => {},
    pictureLost: new Promise(() => {}),
  };
  const openDesktopStream = async () => capture;
  globalThis.quillaryBridge = { openDesktopStream } as unknown as Partial<Bridge>;
  const sound = { systemAudioEnabled: true, microphoneEnabled: false } as never;
  const recorder = await openScreenRecorder(
    { id: 'window:7', name: 'Notes' },
    sound,
    () => {},
    true,
  );
  await recorder.start('recording-1');
  const pausing = recorder.pause();
  await new Promise((resolve) => setTimeout(resolve));
  expect(mixers[0]!.asked).toContain('pause');
  expect(recorders[0]!.state).toBe('recording');
  mixers[0]!.answer();
  await pausing;
  expect(recorders[0]!.state).toBe('paused');
});
