import { expect, onTestFinished, test, vi } from 'vitest';
import { layerChannels, soundDeviceLabel } from './layerChannels';
import { serveSoundDevices } from './soundDevices';

test('the system’s sound is opened although a revived browser lists its devices one after the other', async () => {
  const speakers = { kind: 'audiooutput', deviceId: 'speakers', label: 'Speakers' };
  const system = { kind: 'audioinput', deviceId: 'system', label: soundDeviceLabel };
  // The first empty list leads to the request for a revival, the others are read while polling.
  // The last one stays, because the devices are listed once more after opening, and a track whose
  // device is missing then would be ended.
  const lists = [[], [], [speakers], [speakers, system]];
  const track = Object.assign(new EventTarget(), {
    readyState: 'live',
    stop() {},
    getSettings: () => ({ deviceId: 'system' }),
  });
  class MediaDevices {}
  // They belong on the prototype, where serveSoundDevices looks them up and replaces them.
  Object.assign(MediaDevices.prototype, {
    enumerateDevices: async () => (lists.length > 1 ? lists.shift() : lists[0]),
    getUserMedia: async () => ({ getAudioTracks: () => [track] }),
  });
  vi.stubGlobal('MediaDevices', MediaDevices);
  vi.stubGlobal('navigator', { mediaDevices: new MediaDevices() });
  onTestFinished(() => void vi.unstubAllGlobals());
  const request = vi.fn(async () => true);
  const open = serveSoundDevices({ request, post() {}, subscribe: () => () => {} } as never);
  expect(await open()).toBe(track);
  expect(request).toHaveBeenCalledWith(layerChannels.soundRevive);
});
