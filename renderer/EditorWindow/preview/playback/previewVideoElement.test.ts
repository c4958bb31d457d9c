import { expect, test } from 'vitest';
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
    ...{ onDurationChange: ignore, onError: ignore, onUnplayable: ignore },
  });
  video.dispatchEvent(new Event('loadedmetadata'));

  expect(video.currentTime).toBe(4);
  expect(video.paused).toBe(!isAskedFor);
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
