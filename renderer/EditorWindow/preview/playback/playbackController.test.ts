/*
 * Drives the playback controller without a browser, through a plain object that stands for the
 * video element. `filmOf` lays clips end to end on a timeline and derives a film from them;
 * `createPreview` puts that film into the shared cells and records what the controller reports.
 * Tests then move the element with `show` or `seekTo`, call the handlers that a browser's media
 * events would trigger, and read back position, rate and reports. The element never calls those
 * handlers by itself, so a test that pauses it has to call `handlePause` too.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { deriveFilm, findPlaceOnTimeline, placeToTimelineMs } from '../../../mediaTiming/film';
import type { SpeedRegion } from '../../../project/types';
import type { SoundChannel } from '../../../scene/audio/SoundChannel';
import { createPreviewCells } from '../previewCells';
import { createPlaybackController } from './playbackController';

// The controller's timers for still pictures, patience and dragging run on `setTimeout`, so they
// fire only when a test advances them.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Clips of a recording of 10 seconds: `[source start, source end, speed]`, one after another. */
function filmOf(stretches: [number, number, number?][], speedRegions: SpeedRegion[] = []) {
  let timelineMs = 0;
  const clipRegions = stretches.map(([sourceStartMs, sourceEndMs, speed = 1], index) => {
    const startMs = timelineMs;
    // A clip takes its source length divided by its speed: `[1000, 4000, 2]` fills 1500 ms of the
    // timeline, and the next clip starts right there.
    timelineMs += (sourceEndMs - sourceStartMs) / speed;
    return { id: `clip-${index}`, startMs, endMs: timelineMs, sourceStartMs, speed };
  });
  return deriveFilm({ clipRegions, speedRegions }, 10_000);
}

/** A media element that presents a frame when the test says so. */
function createPreview(film = filmOf([])) {
  // Holds the one frame callback that is pending, or null. `show` takes it out and calls it.
  let presentFrame: ((now: number, frame: { mediaTime: number }) => void) | null = null;
  const video = {
    currentTime: 0,
    duration: 10,
    paused: true,
    ended: false,
    playbackRate: 1,
    preservesPitch: false,
    seeking: false,
    // Only the flags change here, with no event behind them. Clearing `ended` matters because
    // `schedule` gives up on an element that has ended.
    async play() {
      video.paused = false;
      video.ended = false;
    },
    pause() {
      video.paused = true;
    },
    requestVideoFrameCallback(callback: typeof presentFrame) {
      // Fails the test when a second frame is requested while one is pending. The controller has
      // to cancel the old request before it schedules anew, or two loops would run side by side.
      expect(presentFrame).toBeNull();
      presentFrame = callback;
      return 1;
    },
    cancelVideoFrameCallback() {
      presentFrame = null;
    },
  };
  const cells = createPreviewCells();
  cells.filmRef.current = film;
  const times: number[] = [];
  const playStates: boolean[] = [];
  /** Where the other element waits, and whether it is ready. */
  const other = { seconds: -1, isReady: false };
  // The controller's `now`. It moves only in `show` and is independent of the fake timers, so
  // seeks made in a row without `show` count as happening at the same moment, which the controller
  // takes for dragging.
  let clockMs = 0;
  const scrubbing = {
    look: vi.fn((_ms: number) => false),
    letElementSeek: vi.fn(),
    rest: vi.fn(),
  };
  const hear = vi.fn<SoundChannel['hear']>();
  const controller = createPlaybackController({
    ...cells,
    scrubbing,
    sound: { hear },
    videos: {
      current: video as unknown as HTMLVideoElement,
      await(seconds) {
        other.seconds = seconds;
      },
      // Takes over only when ready and waiting at exactly this second. Both elements are played by
      // the same object, so a takeover shows merely as a new `currentTime`; on false the
      // controller seeks by itself.
      jumpTo(seconds) {
        if (other.isReady && other.seconds === seconds) video.currentTime = seconds;
        return other.isReady && other.seconds === seconds;
      },
    },
    onTimeUpdate: (seconds) => times.push(seconds),
    onPlayStateChange: (isPlaying) => playStates.push(isPlaying),
    now: () => clockMs,
  });
  // One source time can lie in several clips, so the stretch is needed to tell which place is
  // meant. It must have been found already, by a seek or by playback.
  const getTimelineMs = () =>
    placeToTimelineMs({
      stretch: cells.stretchRef.current!,
      sourceMs: cells.currentTimeRef.current,
    });
  return {
    video,
    other,
    scrubbing,
    hear,
    cells,
    times,
    playStates,
    controller,
    getTimelineMs,
    play() {
      cells.allowPlaybackRef.current = true;
      // `rewind` comes before the start, as the controller asks. `paused` has to be false by the
      // time of `handlePlay`, or nothing would be scheduled.
      controller.rewind();
      video.paused = false;
      controller.handlePlay();
    },
    /** The element has reached `position` and shows the frame that began at `mediaTime`. */
    show(position: number, mediaTime = position, elapsedMs = 40) {
      clockMs += elapsedMs;
      video.currentTime = position;
      const present = presentFrame;
      // Cleared before the call, because the callback schedules the next frame and
      // `requestVideoFrameCallback` expects the slot to be empty.
      presentFrame = null;
      present?.(0, { mediaTime });
    },
    /** Someone moves the element itself. */
    seekTo(position: number) {
      video.currentTime = position;
      controller.handleSeeking();
      controller.handleSeeked();
    },
  };
}

test('while the playhead is drawn along, each place is shown before the next one is looked for', () => {
  const preview = createPreview();
  const { controller, video, cells } = preview;
  const goTo = (timelineMs: number) =>
    controller.seek(findPlaceOnTimeline(cells.filmRef.current, timelineMs)!);
  goTo(1000);
  // From here the element is busy, so the next three places are only remembered, each replacing
  // the one before. The reported position already follows the pointer to 4000.
  video.seeking = true;
  for (const ms of [2000, 3000, 4000]) goTo(ms);
  expect([video.currentTime, cells.currentTimeRef.current]).toEqual([1, 4000]);
  controller.handleSeeked();
  expect(video.currentTime).toBe(4);

  // A damaged file may never get there.
  goTo(5000);
  // `seeking` is still true and no `handleSeeked` comes, so only the patience timer of 500 ms can
  // move the element to 5.
  vi.advanceTimersByTime(1000);
  expect(video.currentTime).toBe(5);
});

test('the element waits where others show pictures, until the playhead rests', () => {
  const { controller, video, cells, scrubbing } = createPreview();
  scrubbing.look.mockReturnValue(true);
  const goTo = (timelineMs: number) =>
    controller.seek(findPlaceOnTimeline(cells.filmRef.current, timelineMs)!);
  for (const ms of [1000, 2000, 3000]) goTo(ms);
  // The element finds the first place meanwhile.
  controller.handleSeeked();
  expect([video.currentTime, cells.currentTimeRef.current]).toEqual([1, 3000]);
  // The first place isn't asked about: no move came shortly before it, so the element seeks at
  // once.
  expect(scrubbing.look.mock.calls).toEqual([[2000], [3000]]);
  // Longer than the 150 ms after which the playhead counts as resting. The element then gets the
  // last place, but the scrubbing pictures stay until it has arrived there.
  vi.advanceTimersByTime(200);
  expect([video.currentTime, scrubbing.rest.mock.calls]).toEqual([3, []]);
  controller.handleSeeked();
  expect(scrubbing.rest).toHaveBeenCalledOnce();
});

test('the film goes on while the recording has no new pictures', () => {
  const { play, show, video, cells } = createPreview();
  play();
  show(1);
  video.currentTime = 1.5;
  // After 50 ms without a picture the clock timer ticks and takes the element's own time, 1.5 s.
  vi.advanceTimersByTime(100);
  expect(cells.currentTimeRef.current).toBe(1500);
  // The next one began a little earlier.
  show(1.7, 1.66);
  // The first picture after a still phase is reported by the element's clock, since 1660 could lie
  // behind what was already reported. From the next one on, the picture's own time counts again.
  expect(cells.currentTimeRef.current).toBe(1700);
  show(1.75, 1.73);
  expect(cells.currentTimeRef.current).toBe(1730);
});

describe('a joint', () => {
  const cut = filmOf([
    [0, 2000],
    [3010, 10_000],
  ]);

  test('is jumped over, although the next frame still belongs to what was cut', () => {
    const preview = createPreview(cut);
    preview.play();
    preview.show(1.95);
    expect(preview.video.currentTime).toBe(1.95);
    preview.show(2.01, 2);
    expect(preview.video.currentTime).toBe(3.01);
    // At 30 frames per second the picture at 3.01 s is the one that began at 3.0 s.
    preview.show(3.01, 3);
    preview.show(3.05, 3.0333);
    expect(preview.video).toMatchObject({ currentTime: 3.05, paused: false });
    // The second 3.01 comes from the frame that began at 3.0 s, before the stretch: the element's
    // position is reported in its place.
    expect(preview.times).toEqual([1.95, 3.01, 3.01, 3.0333]);
  });

  test('is jumped over when the pictures fail to come', () => {
    const { play, show, video } = createPreview(cut);
    play();
    show(1.97);
    // At 1.97 s there are 30 ms left, so the timer is set to 30 - 12 = 18 ms. When it fires, 5 ms
    // are left, which counts as played.
    video.currentTime = 1.995;
    vi.advanceTimersByTime(30);
    expect(video).toMatchObject({ currentTime: 3.01, paused: false });
  });

  test('ends the sound also when the page is too busy to get there', () => {
    const { play, show, hear } = createPreview(
      filmOf([
        [0, 1000, 0.5],
        [1000, 2000, 2],
        [5000, 6000],
      ]),
    );
    play();
    show(0.9);
    // 100 ms at half speed take 200 ms, and the 1000 ms at double speed take 500: 0.7 s until the
    // cut. The change of speed doesn't end the sound, as no source is skipped there.
    expect(hear.mock.lastCall![1]).toBeCloseTo(0.7);
    show(1.9);
    expect(hear.mock.lastCall![1]).toBeCloseTo(0.05);
    show(2);
    expect(hear.mock.lastCall![1]).toBeCloseTo(1);
  });

  test('doesn’t end the sound any more once the user has jumped, or taken the cut back', () => {
    const film = filmOf([
      [0, 2000],
      [3000, 5000],
    ]);
    const { play, show, hear, controller, cells } = createPreview(film);
    play();
    show(1.9);
    controller.seek(findPlaceOnTimeline(film, 3000)!);
    // Timeline 3000 is source 4000, which leaves 1000 ms of the second clip. With the cut taken
    // back, the recording runs on from 4000 to 10,000: 6 s.
    expect(hear.mock.lastCall![1]).toBeCloseTo(1);
    cells.filmRef.current = filmOf([[0, 10_000]]);
    controller.handleFilmChange();
    expect(hear.mock.lastCall![1]).toBeCloseTo(6);
  });

  test('comes before what was cut, although the clock of an element moves in steps', () => {
    const jumps = Array.from({ length: 10 }, (_, phase) => {
      const { play, video } = createPreview(cut);
      play();
      // Ends only by the jump. The element's clock is rounded down to steps of 10 ms, shifted by
      // `phase`. The last step before the cut reads 1990 + `phase`, so at most 10 ms are left,
      // which is within the 12 ms that count as played.
      for (let ms = 1900; ; ms++) {
        video.currentTime = (10 * Math.floor((ms - phase) / 10) + phase) / 1000;
        vi.advanceTimersByTime(1);
        if (video.currentTime > 3) return ms;
      }
    });
    expect(Math.min(...jumps)).toBeGreaterThan(1980);
    expect(Math.max(...jumps)).toBeLessThan(2000);
  });

  test('leads to the clip that comes next on the timeline, where another element waits', () => {
    const preview = createPreview(
      filmOf([
        [8000, 10_000],
        [0, 4000],
        [3000, 5000],
      ]),
    );
    preview.controller.seek(findPlaceOnTimeline(preview.cells.filmRef.current, 0)!);
    preview.play();
    preview.show(8.5);
    expect(preview.other.seconds).toBe(0);
    preview.other.isReady = true;
    preview.show(9.996);
    // 4 ms before its end the first clip counts as played. Source 0 is where the second clip
    // begins, 2000 ms into the timeline.
    expect([preview.video.currentTime, preview.getTimelineMs()]).toEqual([0, 2000]);
    preview.show(3.5);
    expect(preview.getTimelineMs()).toBe(5500);
    preview.show(4.01);
    // The same footage again.
    preview.show(3.5);
    // Source 3.5 s was timeline 5500 in the second clip and is 6500 in the third; the remembered
    // stretch makes the difference. No joint follows, so the other element keeps its last place.
    expect([preview.getTimelineMs(), preview.other.seconds]).toEqual([6500, 3]);
  });

  test('is passed also where the recording ends before the film does', () => {
    const preview = createPreview(
      filmOf([
        [8000, 10_000],
        [0, 4000],
      ]),
    );
    preview.seekTo(9);
    preview.play();
    // What a browser does at the last picture of a recording: the element ends and is paused. The
    // controller has to start it again without reporting a pause.
    Object.assign(preview.video, { currentTime: 10, ended: true, paused: true });
    preview.controller.handlePause();
    expect(preview.video).toMatchObject({ currentTime: 0, paused: false });
    expect(preview.playStates).toEqual([true]);
  });

  test('never holds a seek into what was cut', () => {
    const preview = createPreview(cut);
    preview.seekTo(2.9);
    expect(preview.video.currentTime).toBe(3.01);
    preview.controller.handleSeeked();
    expect(preview.cells.currentTimeRef.current).toBe(3010);
  });
});

test('playback stops where the film ends, and starts anew from its beginning', () => {
  const preview = createPreview(
    filmOf([
      [6000, 8000],
      [1000, 4000],
    ]),
  );
  preview.seekTo(3);
  preview.play();
  preview.show(3.995);
  expect(preview.video.paused).toBe(true);
  preview.controller.handlePause();
  // The element stands at 3.995, yet the end of the film is reported, so that `rewind` and the
  // playhead agree that it is over.
  expect([preview.times.at(-1), preview.getTimelineMs()]).toEqual([4, 5000]);
  preview.play();
  expect([preview.video.currentTime, preview.getTimelineMs()]).toEqual([6, 0]);
  // Behind the end the recording goes on, but not the film.
  preview.controller.seek(findPlaceOnTimeline(preview.cells.filmRef.current, 9000)!);
  // The element is held 1 ms before the end, because the picture at 4 s was cut off. The reported
  // position is still the end itself.
  expect([preview.video.currentTime, preview.getTimelineMs()]).toEqual([3.999, 5000]);
});

test('each stretch plays at its speed', () => {
  const preview = createPreview(
    filmOf([
      [0, 1000],
      [1000, 4000, 2],
      [4000, 5000, 0.5],
      [5000, 10_000],
    ]),
  );
  preview.play();
  const rateAt = (seconds: number) => {
    preview.show(seconds);
    return preview.video.playbackRate;
  };
  // The stretches adjoin in the source, so the rate changes at 1, 4 and 5 s without a seek.
  expect([0.5, 1, 3.5, 4, 5].map(rateAt)).toEqual([1, 2, 2, 0.5, 1]);
  expect(preview.video.preservesPitch).toBe(true);
});

test('a stretch beyond the fastest rate is played by going ahead, and ends where it ends', () => {
  const preview = createPreview(
    filmOf([
      [0, 8000, 30],
      [8000, 10_000],
    ]),
  );
  preview.play();
  preview.show(0);
  expect(preview.video.playbackRate).toBe(16);
  preview.show(1.6, 1.6, 100);
  // 100 ms at speed 30 should cover 3000 ms. The element only got to 1600, so it is moved on to 3
  // s.
  expect(preview.video.currentTime).toBeCloseTo(3, 5);
  preview.show(4.2, 4.2, 200);
  // Another 200 ms would lead to 3000 + 6000 = 9000, but the target is limited to the end of the
  // stretch.
  expect(preview.video.currentTime).toBe(8);
  preview.show(8.05);
  expect(preview.video).toMatchObject({ currentTime: 8.05, playbackRate: 1 });

  // Wherever the user goes meanwhile, playback goes on from there.
  preview.seekTo(6);
  preview.seekTo(0.5);
  // The stretch at normal speed has cleared the expected position, so this frame is a new starting
  // point and nothing is skipped.
  preview.show(0.5);
  expect(preview.video.currentTime).toBe(0.5);
});

test('the editor hears of the position now and then, of a pause exactly', () => {
  const preview = createPreview();
  preview.play();
  for (let frame = 1; frame <= 6; frame++) preview.show(frame / 100, frame / 100, 10);
  // Frames come every 10 ms and reports at least 30 ms apart: at 10 and 40. The shared cell is
  // updated at each frame nevertheless.
  expect(preview.times).toEqual([0.01, 0.04]);
  expect(preview.cells.currentTimeRef.current).toBe(60);
  preview.video.paused = true;
  preview.controller.handlePause();
  expect(preview.times.at(-1)).toBe(0.06);
  expect(preview.playStates).toEqual([true, false]);
});

test('a pause stays at the picture that was seen, although the sound had not started yet', () => {
  const preview = createPreview();
  preview.seekTo(2);
  preview.play();
  preview.show(2.02, 3.5);
  preview.video.paused = true;
  preview.controller.handlePause();
  // The picture is 1480 ms ahead of the element's clock, far more than the 250 allowed at normal
  // speed, so the element is moved to the picture.
  expect([preview.video.currentTime, preview.times.at(-1)]).toEqual([3.5, 3.5]);
});

test('where the other element takes over, nothing is sought any more', () => {
  const { video, other, cells, controller, play, show } = createPreview(
    filmOf([
      [0, 3000, 30],
      [5000, 6000],
    ]),
  );
  play();
  other.isReady = true;
  // Pictures are skipped by a seek, whose end comes after the joint.
  video.seeking = true;
  controller.handleSeeking();
  show(3);
  expect(video.currentTime).toBe(5);
  // The element that was left won't report the end of its seek any more, so the takeover itself
  // has to clear the flag.
  expect(cells.isSeekingRef.current).toBe(false);
});

test('when clips are put in another order, the editor hears where the picture is now', () => {
  const preview = createPreview(
    filmOf([
      [0, 4000],
      [4000, 8000],
    ]),
  );
  preview.seekTo(5);
  expect(preview.cells.stretchRef.current?.passage).toBe(0);
  preview.cells.filmRef.current = filmOf([
    [6000, 8000],
    [4000, 6000],
    [0, 4000],
  ]);
  // The old stretch isn't part of the new film, so the place is looked up again from the source
  // position, 5 s.
  preview.controller.handleFilmChange();
  expect(preview.cells.stretchRef.current).toMatchObject({ startMs: 4000, passage: 1 });
});

test('at a joint, the editor is never told a time before the clip that is shown', () => {
  const preview = createPreview(
    filmOf([
      [0, 3001],
      [3001, 8000],
    ]),
  );
  preview.seekTo(3.001);
  // At twice the speed the first clip ends at a whole millisecond of the timeline: one later.
  preview.cells.filmRef.current = filmOf([
    [0, 3002, 2],
    [3001, 8000],
  ]);
  preview.controller.handleFilmChange();
  // The element still stands at 3.001, and the report is raised to the start of the stretch.
  expect(preview.times.at(-1)).toBe(3.002);
});

test('playback that the editor did not start is stopped at once', () => {
  const preview = createPreview();
  preview.video.paused = false;
  preview.controller.handlePlay();
  expect(preview.video.paused).toBe(true);
  expect(preview.playStates).toEqual([]);
  expect(preview.cells.isPlayingRef.current).toBe(false);
});

test('a film that is paused by a press where the other element waits counts as paused', () => {
  const film = filmOf([
    [0, 1000],
    [5000, 6000],
  ]);
  const { video, other, playStates, controller, play } = createPreview(film);
  play();
  expect(other.seconds).toBe(5);
  other.isReady = true;
  // The element tells that it was paused only when the other one has taken its place.
  video.pause();
  // `handlePause` is never called here. `seek` itself notices that the film counts as playing
  // while the element is paused, and reports the pause.
  controller.seek(findPlaceOnTimeline(film, 1000)!);
  expect(playStates).toEqual([true, false]);
});
