/*
 * Pushes states through a preview view store and compares, in order, what reaches a stubbed
 * bridge.
 */
import { expect, test, vi } from 'vitest';
import { createPreviewView } from '../previewView';
import { reportMotion } from './reportMotion';

test('the main process hears how the film moves, also that its preview is gone', () => {
  const setFilmMotion = vi.fn();
  vi.stubGlobal('quillaryBridge', { setFilmMotion });
  const view = createPreviewView();
  const stop = reportMotion(view);
  for (const scrubbed of ['dragged', 'let go', null] as const) view.setState({ scrubbed });
  view.setState({ isPlaying: true });
  // The motion is still 'played', so this adds no call.
  view.setState({ currentTimeMs: 40 });
  // Stopping while the film plays reports a last 'still'.
  stop();
  expect(setFilmMotion.mock.calls.flat()).toEqual([
    'dragged',
    'played',
    'still',
    'played',
    'still',
  ]);
  vi.unstubAllGlobals();
});
