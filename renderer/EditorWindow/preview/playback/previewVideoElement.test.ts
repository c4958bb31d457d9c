/*
 * Runs the loading, error and refresh paths of the preview element against bare event targets
 * holding the fields that the code reads. Such an element does nothing by itself: a seek is a
 * plain write to `currentTime`, and the tests dispatch the events that a browser would send.
 * Assertions therefore read the element or the collected callbacks right after an event.
 */
import { expect, test, vi } from 'vitest';
import { createPreviewCells } from '../previewCells';
import { createPreviewView } from '../previewView';
import { refreshVideoFrame, watchPreviewVideo } from './previewVideoElement';

test.each([
  { isAskedFor: true, becomes: 'plays on' },
  { isAskedFor: false, becomes: 'rests' },
])('a recording that plays while it loads $becomes (asked for: $isAskedFor)', ({ isAskedFor }) => {
  // `readyState` is below `HAVE_METADATA`, so watching starts nothing until `loadedmetadata` is
  // dispatched.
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
    ...{ onDurationChange: ignore, onError: ignore, onBreak: ignore, onUnplayable: ignore },
  });
  video.dispatchEvent(new Event('loadedmetadata'));

  expect(video.currentTime).toBe(4);
  expect(video.paused).toBe(!isAskedFor);
});

test('a file that breaks off is told by the element that is seen, and one that can’t be played as such', () => {
  // The code for an unsupported source stays undefined here, so code 3 at position 0 ends in
  // `onError`.
  vi.stubGlobal('MediaError', { MEDIA_ERR_DECODE: 3 });
  const create = (state: object) =>
    Object.assign(new EventTarget(), state) as unknown as HTMLVideoElement;
  const [whole, broken, unplayable] = [
    { currentTime: 4, error: null },
    { currentTime: 4, error: { code: 3 } },
    { currentTime: 0, error: { code: 3 } },
  ].map(create) as [HTMLVideoElement, HTMLVideoElement, HTMLVideoElement];
  const tell = (video: HTMLVideoElement, seen: HTMLVideoElement | null) => {
    const told: string[] = [];
    const view = createPreviewView();
    const stop = watchPreviewVideo({
      ...{ video, cells: createPreviewCells(), view, getStartTime: () => 4 },
      ...{ onDurationChange() {}, onUnplayable() {} },
      onBreak: () => told.push('break'),
      onError: () => told.push('error'),
    });
    // The handler looks up the seen element when the error arrives, so setting it after the watch
    // began is enough; null falls back to the watched element.
    view.setState({ video: seen });
    video.dispatchEvent(new Event('error'));
    stop();
    return told;
  };
  expect(tell(broken, null)).toEqual(['break']);
  expect(tell(whole, broken)).toEqual(['break']);
  expect(tell(broken, whole)).toEqual([]);
  expect(tell(unplayable, null)).toEqual(['error']);
});

test.each([
  { sought: null, stands: 4 },
  { sought: 8, stands: 8 },
])('a frame presented anew leaves the film at $stands s', async ({ sought, stands }) => {
  const element = { duration: 10, currentTime: 4, paused: true };
  const video = Object.assign(new EventTarget(), element) as unknown as HTMLVideoElement;
  // Runs synchronously up to its first wait, so the position is already 4 − 1/120 s on return.
  const refreshed = refreshVideoFrame(video);
  expect(video.currentTime).not.toBe(4);
  // The user may press the timeline meanwhile.
  video.currentTime = sought ?? video.currentTime;
  video.dispatchEvent(new Event('seeked'));
  // Lets the refresh resume and listen for its seek back; otherwise the next `seeked` would come
  // too early and the 500 ms timeout would have to settle it.
  await Promise.resolve();
  video.dispatchEvent(new Event('seeked'));
  await refreshed;
  expect(video.currentTime).toBe(stands);
});
