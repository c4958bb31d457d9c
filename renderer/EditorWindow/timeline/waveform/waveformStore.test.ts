/*
 * Checks that a waveform outlives one run of the app and is dropped once its file has changed,
 * with a map in place of the browser's cache and a made-up answer to the HEAD request.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { findWaveform, identifySound, keepWaveform } from './waveformStore';

afterEach(() => vi.unstubAllGlobals());

test('a waveform is found again in the next run, until its file changes', async () => {
  const kept = new Map<string, Response>();
  const store = {
    put: async (name: string, response: Response) => void kept.set(name, response),
    match: async (name: string) => kept.get(name),
    keys: async () => [...kept.keys()],
    delete: async (name: string) => kept.delete(name),
  };
  vi.stubGlobal('self', { caches: { open: async () => store } });
  let changedAt = 'Monday';
  // Reads `changedAt` anew at each call, so setting it to 'Tuesday' below is as good as writing
  // the file again: the same address then gets another identity.
  vi.stubGlobal('fetch', async () => {
    return new Response(null, { headers: { 'content-length': '9', 'last-modified': changedAt } });
  });
  const waveform = { peaks: new Float32Array([0, 0.5, 1]), durationMs: 300 };
  await keepWaveform((await identifySound('http://a:1/video?path=%2Fa.mp4&key=1'))!, waveform);

  // The port and the key are those of one run.
  const later = 'http://a:2/video?path=%2Fa.mp4&key=2';
  expect(await findWaveform((await identifySound(later))!)).toEqual(waveform);
  changedAt = 'Tuesday';
  expect(await findWaveform((await identifySound(later))!)).toBeNull();
});
