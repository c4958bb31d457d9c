/*
 * Checks how the webcam element is positioned, started and sped up as the film moves. A fake
 * element takes every position at once but doesn't advance by itself, so its `currentTime` changes
 * through the follower or the test alone. `moveTo` plays the part of the film's clock, and the
 * assertions read the element afterwards.
 */
import { expect, test } from 'vitest';
import { createPreviewCells } from '../previewCells';
import { createPreviewView } from '../previewView';
import { createWebcamFollower } from './webcamFollower';

/** A loaded webcam file of 10 seconds that finds every position at once. */
function createWebcam(timeOffsetMs: number) {
  const video = Object.assign(new EventTarget(), {
    HAVE_METADATA: 1,
    readyState: 4,
    duration: 10,
    videoWidth: 640,
    videoHeight: 480,
    currentTime: 0,
    playbackRate: 1,
    seeking: false,
    paused: true,
    play() {
      video.paused = false;
      return Promise.resolve();
    },
    pause() {
      video.paused = true;
    },
  });
  const cells = createPreviewCells();
  const view = createPreviewView();
  let pictures = 0;
  const stop = createWebcamFollower({
    video: video as unknown as HTMLVideoElement,
    cells,
    view,
    timeOffsetMs,
    onPicture: () => {
      pictures++;
    },
  });
  function moveTo(seconds: number, isPlaying: boolean) {
    // Written before the view state, because the follower reads this cell while the store notifies
    // it.
    cells.currentTimeRef.current = 1000 * seconds;
    view.setState({ currentTimeMs: 1000 * seconds, isPlaying });
    // A first picture is sought in one pass and recognised in a later one, which this event sets
    // off.
    video.dispatchEvent(new Event('seeked'));
  }
  return { video, moveTo, stop, countPictures: () => pictures };
}

test('a webcam that started later waits for its moment, then runs along', () => {
  const { video, moveTo, countPictures } = createWebcam(1500);
  // With an offset of 1.5 s the webcam's time would be −1 s, so it rests on its first picture at
  // 1/60 s.
  moveTo(0.5, true);
  expect(video).toMatchObject({ paused: true, currentTime: 1 / 60 });
  moveTo(2, true);
  expect(video).toMatchObject({ paused: false, currentTime: 0.5 });
  expect(countPictures()).toBe(1);
});

test('a webcam that ended earlier keeps its last picture', () => {
  const { video, moveTo } = createWebcam(0);
  moveTo(5, true);
  moveTo(11, true);
  expect(video).toMatchObject({ paused: true, currentTime: 10 });
});

test('small drifts are caught up through the speed, jumps at once', () => {
  const { video, moveTo, stop } = createWebcam(0);
  moveTo(5, true);
  video.currentTime = 5;
  moveTo(5.2, true);
  expect(video.currentTime).toBe(5);
  expect(video.playbackRate).toBeCloseTo(1.12);
  moveTo(8, true);
  expect(video.currentTime).toBe(8);
  // At rest, even a gap of 0.05 s is closed by setting the position.
  moveTo(8.05, false);
  expect(video).toMatchObject({ currentTime: 8.05, paused: true });
  stop();
  // The subscription and the listeners are gone, so neither the state nor the event moves the
  // webcam.
  moveTo(2, true);
  expect(video.currentTime).toBe(8.05);
});
