import { expect, test, vi } from 'vitest';
import { createPreviewCells } from '../previewCells';
import { createPreviewView } from '../previewView';
import { refreshVideoFrame, watchPreviewVideo } from './previewVideoElement';

test.each([
  { isAskedFor: true, becomes: 'plays on' },
  { isAskedFor: false, becomes: 'rests' },
])('a recording that plays while it loads $becomes (asked for: $isAskedFor)', ({ isAskedFor }) => {
  const element = {
    ...{ duration: 10, videoWidth: 640, readyState: 0, HAVE_METADATA: 1, HAVE_CURRENT_DATA: 2 },
    ...{ currentTime: 0, paused: false, seeking: false },
    pause() {
      this.paused = true;
    },
  };
  const video = Object.assign(new EventTarget(), element) as unknown as HTMLVideoElement;
  const cells = createPreviewCells();
  cells.allowPlaybackRef.current = isAskedFor;
  const ignore = () => {};
  watchPreviewVideo({
    ...{ video, cells, view: createPreviewView(), getStartTime: () => 4 },
    ...{ onDurationChange: ignore, onError: ignore, onWarning: ignore, onUnplayable: ignore },
  });
  video.dispatchEvent(new Event('loadedmetadata'));

  expect(video.currentTime).toBe(4);
  expect(video.paused).toBe(!isAskedFor);
});

test('an edit outlives the end of a file that breaks off, and begins anew', async () => {
  vi.stubGlobal('MediaError', { MEDIA_ERR_DECODE: 3 });
  const element = {
    ...{ duration: 10, videoWidth: 640, currentTime: 0, error: { code: 3 } },
    pause() {},
    load: vi.fn(),
  };
  const video = Object.assign(new EventTarget(), element) as unknown as HTMLVideoElement;
  const onWarning = vi.fn();
  const onError = vi.fn();
  watchPreviewVideo({
    ...{ video, cells: createPreviewCells(), view: createPreviewView(), getStartTime: () => 4 },
    ...{ onWarning, onError, onDurationChange() {}, onUnplayable() {} },
  });
  video.dispatchEvent(new Event('loadedmetadata'));
  video.dispatchEvent(new Event('error'));
  await vi.waitFor(() => expect(element.load).toHaveBeenCalledOnce());
  video.dispatchEvent(new Event('loadedmetadata'));
  expect(video.currentTime).toBe(0);
  expect(onWarning).toHaveBeenCalledOnce();
  expect(onError).not.toHaveBeenCalled();
  // Nothing of it can be played.
  video.dispatchEvent(new Event('error'));
  expect(onError).toHaveBeenCalledOnce();
});

test.each([
  { sought: null, stands: 4 },
  { sought: 8, stands: 8 },
])('a frame presented anew leaves the film at $stands s', async ({ sought, stands }) => {
  const element = { duration: 10, currentTime: 4, paused: true };
  const video = Object.assign(new EventTarget(), element) as unknown as HTMLVideoElement;
  const refreshed = refreshVideoFrame(video);
  expect(video.currentTime).not.toBe(4);
  // The user may press the timeline meanwhile.
  video.currentTime = sought ?? video.currentTime;
  video.dispatchEvent(new Event('seeked'));
  await Promise.resolve();
  video.dispatchEvent(new Event('seeked'));
  await refreshed;
  expect(video.currentTime).toBe(stands);
});
