// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { StillPicture } from './StillPicture';

test('a film that plays right after it was opened is seen itself, and nothing is drawn for each of its pictures', () => {
  const drawImage = vi.fn();
  const context = { drawImage } as unknown as CanvasRenderingContext2D;
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context as never);
  let showFrame = () => {};
  // Keeps the latest callback for the test to fire.
  const video = Object.assign(document.createElement('video'), {
    requestVideoFrameCallback(callback: () => void) {
      showFrame = callback;
    },
  });
  Object.defineProperty(video, 'readyState', { value: video.HAVE_ENOUGH_DATA });
  const still = new StillPicture();

  still.setVideo(video);
  // Scale 1 is above `SMOOTHED_SCALE`, so the still is drawn only because the timer started by
  // `setVideo` is running.
  still.update(false, 1);
  expect([still.canvas.style.display, drawImage.mock.calls.length]).toEqual(['', 1]);
  still.update(true, 1);
  // The callback reaches `draw`, which returns early because playing has hidden the still, so the
  // count stays at 1.
  showFrame();
  expect([still.canvas.style.display, drawImage.mock.calls.length]).toEqual(['none', 1]);
});
