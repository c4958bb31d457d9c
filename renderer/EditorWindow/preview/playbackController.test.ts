/*
 * Steps the playback controller through single frames, with a fake element and a clock that
 * advances in `show` alone. Playing registers a frame callback; `show` sets the position and fires
 * that callback, whereupon the controller corrects position and rate, reports, and registers the
 * next one. Regions are given in milliseconds, positions in seconds. Seeks and time updates call
 * the handlers directly, since the fake element sends no events.
 */
import { describe, expect, test } from 'vitest';
import { createPlaybackController } from './playbackController';
import { createPreviewCells } from './previewCells';

/** A media element that presents a frame when the test says so. */
function createPreview(change: {
  trims?: [number, number][];
  speeds?: [number, number, number][];
}) {
  let presentFrame: ((now: number, frame: { mediaTime: number }) => void) | null = null;
  const video = {
    currentTime: 0,
    duration: 10,
    paused: true,
    ended: false,
    playbackRate: 1,
    preservesPitch: false,
    pause() {
      video.paused = true;
    },
    requestVideoFrameCallback(callback: typeof presentFrame) {
      // Guards against two frame loops running at once: a callback must have fired or been
      // cancelled before another is registered.
      expect(presentFrame).toBeNull();
      presentFrame = callback;
      return 1;
    },
    cancelVideoFrameCallback() {
      presentFrame = null;
    },
  };
  const cells = createPreviewCells();
  cells.trimRegionsRef.current = (change.trims ?? []).map(([startMs, endMs], index) => ({
    id: `trim-${index}`,
    startMs,
    endMs,
  }));
  cells.speedRegionsRef.current = (change.speeds ?? []).map(([startMs, endMs, speed], index) => ({
    id: `speed-${index}`,
    startMs,
    endMs,
    speed,
  }));
  const times: number[] = [];
  const playStates: boolean[] = [];
  let clockMs = 0;
  const controller = createPlaybackController({
    ...cells,
    video: video as unknown as HTMLVideoElement,
    onTimeUpdate: (seconds) => times.push(seconds),
    onPlayStateChange: (isPlaying) => playStates.push(isPlaying),
    now: () => clockMs,
  });
  return {
    video,
    cells,
    times,
    playStates,
    controller,
    play() {
      // Permission and the unpaused state must come before `handlePlay`, which pauses the element
      // without the one and schedules no frame without the other.
      cells.allowPlaybackRef.current = true;
      video.paused = false;
      controller.handlePlay();
    },
    /** The sound goes on without a picture. */
    playOnTo(position: number) {
      video.currentTime = position;
      controller.handleTimeUpdate();
    },
    /** The element has reached `position` and shows the frame that began at `mediaTime`. */
    show(position: number, mediaTime = position, elapsedMs = 40) {
      clockMs += elapsedMs;
      video.currentTime = position;
      // Taken out before the call, because the controller registers its next callback during it.
      const present = presentFrame;
      presentFrame = null;
      present?.(0, { mediaTime });
    },
    seekTo(position: number) {
      video.currentTime = position;
      controller.handleSeeking();
      controller.handleSeeked();
    },
  };
}

describe('removed stretches', () => {
  test('are jumped over, although the next frame still belongs to them', () => {
    const preview = createPreview({ trims: [[2000, 3010]] });
    preview.play();
    preview.show(1.99);
    expect(preview.video.currentTime).toBe(1.99);
    // 2010 ms lies in the removed stretch, so the element is sent to its end at 3010 ms.
    preview.show(2.01, 2);
    expect(preview.video.currentTime).toBe(3.01);
    // At 30 frames per second the picture at 3.01 s is the one that began at 3.0 s.
    preview.show(3.01, 3);
    preview.show(3.05, 3.0333);
    expect(preview.video).toMatchObject({ currentTime: 3.05, paused: false });
    // The second 3.01 comes from the frame at 3.0 s: that time is still cut, so the element's own
    // position is reported instead.
    expect(preview.times).toEqual([1.99, 3.01, 3.01, 3.0333]);
  });

  test('are jumped over when the pictures fail to come', () => {
    const preview = createPreview({ trims: [[2000, 3000]] });
    preview.play();
    preview.playOnTo(1.9);
    expect(preview.video.currentTime).toBe(1.9);
    preview.playOnTo(2.2);
    expect(preview.video).toMatchObject({ currentTime: 3, paused: false });
  });

  test('end playback when they reach the end of the recording', () => {
    // The stretch ends after the file does, so the way out is min(10.4, 10) = 10 s, where playback
    // pauses.
    const preview = createPreview({ trims: [[8000, 10_400]] });
    preview.play();
    preview.show(8.01);
    expect(preview.video).toMatchObject({ currentTime: 10, paused: true });
    preview.times.length = 0;
    // 10 s still counts as removed, but the way out is the same spot; the position is reported
    // without another jump.
    preview.controller.handleSeeked();
    expect(preview.times).toEqual([10]);
  });

  test('never hold a seek', () => {
    const preview = createPreview({
      trims: [
        [2000, 3000],
        [3000, 4000],
      ],
    });
    preview.seekTo(2.5);
    expect(preview.video.currentTime).toBe(3);
    // Stands for the `seeked` event of the jump to 3 s. The end of a stretch is exclusive, so 3000
    // ms belongs to the second one, which leads on to 4 s.
    preview.controller.handleSeeked();
    expect(preview.video.currentTime).toBe(4);
    expect(preview.cells.currentTimeRef.current).toBe(4000);
  });
});

test('each stretch plays at its speed, the first in the list deciding', () => {
  const preview = createPreview({
    speeds: [
      [1000, 4000, 2],
      [3000, 5000, 0.5],
    ],
  });
  preview.play();
  const rateAt = (seconds: number) => {
    preview.show(seconds);
    return preview.video.playbackRate;
  };
  // A start counts and an end doesn't: 1 s already plays at 2, both stretches cover 3.5 s and the
  // first wins, 4 s falls to the second, and 5 s is back at 1.
  expect([0.5, 1, 3.5, 4, 5].map(rateAt)).toEqual([1, 2, 2, 0.5, 1]);
  expect(preview.video.preservesPitch).toBe(true);
});

test('a stretch beyond the fastest rate is played by going ahead, and ends where it ends', () => {
  const preview = createPreview({ speeds: [[0, 8000, 30]] });
  preview.play();
  preview.show(0);
  expect(preview.video.playbackRate).toBe(16);
  // 100 ms at speed 30 make 3 s of film, while the element itself got to 1.6 s.
  preview.show(1.6, 1.6, 100);
  expect(preview.video.currentTime).toBeCloseTo(3, 5);
  // Another 200 ms would lead to 9 s, so the jump is held at the stretch's end.
  preview.show(4.2, 4.2, 200);
  expect(preview.video.currentTime).toBe(8);
  preview.show(8.05);
  expect(preview.video).toMatchObject({ currentTime: 8.05, playbackRate: 1 });

  // Wherever the user goes meanwhile, playback goes on from there.
  preview.show(6);
  // Going on from 6 s would give 6 + 30 × 0.04 = 7.2 s; the step back has to win.
  preview.show(0.5);
  expect(preview.video.currentTime).toBe(0.5);
});

test('the editor hears of the position now and then, of a pause exactly', () => {
  const preview = createPreview({});
  preview.play();
  // Frames come 10 ms apart and reports at least 30 ms apart: the first goes out at 10 ms, the
  // next at 40 ms, and a third would be due at 70 ms. The cell is written on every one of these
  // frames.
  for (let frame = 1; frame <= 6; frame++) preview.show(frame / 100, frame / 100, 10);
  expect(preview.times).toEqual([0.01, 0.04]);
  expect(preview.cells.currentTimeRef.current).toBe(60);
  preview.video.paused = true;
  // A pause skips the interval, so the last position gets out although only 20 ms have passed.
  preview.controller.handlePause();
  expect(preview.times.at(-1)).toBe(0.06);
  expect(preview.playStates).toEqual([true, false]);
});

test('playback that the editor did not start is stopped at once', () => {
  const preview = createPreview({});
  // Permission is false in fresh cells, so `handlePlay` returns before it touches the play state
  // or tells anyone.
  preview.video.paused = false;
  preview.controller.handlePlay();
  expect(preview.video.paused).toBe(true);
  expect(preview.playStates).toEqual([]);
  expect(preview.cells.isPlayingRef.current).toBe(false);
});
