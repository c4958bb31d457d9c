// @vitest-environment jsdom
import { act } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { useWaveformPeaks } from './useWaveformPeaks';
import type { WaveformWorkerRequest, WaveformWorkerResponse } from './waveformMessages';

/** Has read the sound when it is told so. */
class SlowWorker {
  static answer = () => {};
  onmessage = (_event: { data: WaveformWorkerResponse }) => {};
  postMessage({ requestId }: WaveformWorkerRequest) {
    const sound = { peaks: new Float32Array([1]), durationMs: 1000 };
    SlowWorker.answer = () => this.onmessage({ data: { requestId, status: 'done', ...sound } });
  }
}

function Peaks({ path, version }: { path: string | null; version: number }) {
  const { peaks, loading } = useWaveformPeaks(path, version);
  return `${peaks ? 'peaks' : 'none'}${loading ? ', loading' : ''}`;
}

test('a waveform stays while its file is read anew, and nothing is loading without a file', async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  vi.stubGlobal('Worker', SlowWorker);
  const root = createRoot(document.body);
  const show = async (path: string | null, version = 0) => {
    await act(async () => root.render(<Peaks path={path} version={version} />));
    return document.body.textContent;
  };
  expect(await show('/v/take.mp4')).toBe('none, loading');
  await act(async () => SlowWorker.answer());
  expect(document.body.textContent).toBe('peaks');
  expect(await show('/v/take.mp4', 1)).toBe('peaks, loading');
  expect(await show('/v/other.mp4')).toBe('none, loading');
  expect(await show(null)).toBe('none');
  await act(async () => root.unmount());
  vi.unstubAllGlobals();
});
