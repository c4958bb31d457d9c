/*
 * Checks the arithmetic behind the preview on plain objects and fixed numbers, without painting or
 * playing anything. The tables cover when a frame is due and how a dragged annotation is limited;
 * the other tests cover blur, zoom, webcam, aspect ratio and camera view. No test shares state
 * with another, so they can run in any order. Several expected values also rest on project
 * defaults such as the webcam overlay and the zoom scales, so a changed default shows up here as
 * well.
 */
import { expect, test } from 'vitest';
import { DEFAULT_WEBCAM_OVERLAY } from '../../project/webcamOverlay';
import type { SceneLayout } from '../../scene/frame/frameLayout';
import { layoutWebcamBubble } from '../../scene/frame/webcamBubble';
import { findBlurInsets } from './annotations/findBlurInsets';
import { type AnnotationGrip, moveAnnotation } from './annotations/moveAnnotation';
import { type FrameMoment, isFrameDue } from './painting/isFrameDue';
import { neighbouringPosition } from './playback/previewVideoElement';
import { previewAspectRatio } from './previewAspectRatio';
import { findSeenArea } from './previewView';
import { nextTrackIndex } from './TransportBar';
import { focusAtPoint, zoomFocusWindow } from './zoomFocusWindow';

test.each<[string, Partial<FrameMoment>, boolean]>([
  ['the time stands still', {}, false],
  ['a frame was shown already', { isPlaying: true }, false],
  ['it plays', { timeMs: 1016, isPlaying: true }, true],
  ['the clock is corrected while it plays', { timeMs: 990, isPlaying: true }, false],
  ['the film goes back', { timeMs: 990, isPlaying: true, isSnapping: true }, true],
  ['a paused film stands elsewhere', { timeMs: 990 }, true],
  ['there was none', { lastTimeMs: null }, true],
])('when %s, another frame is due: %s', (_name, change, expected) => {
  // Each row changes only the fields it names. A step back from 1000 to 990 counts while paused or
  // snapping, but not in plain playback.
  const paused = { timeMs: 1000, lastTimeMs: 1000, isPlaying: false, isSnapping: false };
  expect(isFrameDue({ ...paused, ...change })).toBe(expected);
});

test.each<[AnnotationGrip, number, number, number[]]>([
  ['middle', 10, 5, [40, 45, 40, 20]],
  ['middle', 90, -90, [60, 0, 40, 20]],
  ['top-left', -50, 10, [0, 50, 70, 10]],
  ['bottom-right', 90, -90, [30, 40, 70, 2]],
  ['top-right', 5, 90, [30, 58, 45, 2]],
])('an annotation taken at its %s and moved by %d, %d stays in the video', (grip, dx, dy, box) => {
  // The box spans 30 to 70 across and 40 to 60 down, in percent. Moved by its middle it keeps its
  // size and stops at x = 100 - 40 = 60. Taken at a corner, the opposite corner stays put:
  // top-right moved down by 90 stops at y = 58, because a height of 2 is kept above the bottom
  // edge at 60.
  const start = { position: { x: 30, y: 40 }, size: { width: 40, height: 20 } };
  const { position, size } = moveAnnotation(start, grip, dx, dy);
  expect([position.x, position.y, size.width, size.height]).toEqual(box);
});

test('a blur covers what the camera smears, up to the edge of the preview', () => {
  const box = { position: { x: 40, y: 40 }, size: { width: 20, height: 20 } };
  // The camera shows the film's lower right quarter, and a little of the box.
  const seen = { x: 50, y: 55, width: 50, height: 45 };
  const insets = findBlurInsets(box, seen, { x: 4, y: 8 });
  // In the order top, right, bottom, left, as parts of the box's own size. The view cuts off (55 -
  // 40) / 20 = 0.75 at the top and (50 - 40) / 20 = 0.5 at the left. The uncut sides reach
  // outwards by 2 / 20 and 4 / 20, half of the given 4 and 8.
  expect(insets).toEqual([
    { part: 0.75, isCut: true },
    { part: -0.1, isCut: false },
    { part: -0.2, isCut: false },
    { part: 0.5, isCut: true },
  ]);
});

test('a zoom shows a window inside the video, around the pressed point', () => {
  const mask = { x: 100, y: 50, width: 900, height: 540 };
  // The picture's very corner can't be the centre of a zoom, so the focus is pushed inwards by
  // half a window. At depth 3 the window is 900 / 1.8 = 500 wide, and its corner lands on the
  // mask's corner again.
  const focus = focusAtPoint({ x: 100, y: 50 }, mask, 3);
  const corner = zoomFocusWindow({ depth: 3, focus }, mask);
  expect(corner.x).toBeCloseTo(100);
  expect(corner.y).toBeCloseTo(50);
  expect(corner.width).toBeCloseTo(500);
  expect(focusAtPoint({ x: 550, y: 320 }, mask, 3)).toEqual({ cx: 0.5, cy: 0.5 });
});

test('the webcam fills its bubble with its crop and shrinks while the camera zooms', () => {
  const surface = { width: 1920, height: 1080 };
  const webcamSize = { width: 1280, height: 720 };
  const bubble = layoutWebcamBubble(DEFAULT_WEBCAM_OVERLAY, surface, webcamSize, 1);
  // The bubble ends 24 pixels from the right and the bottom: 1464 + 432 = 1896 and 624 + 432 =
  // 1056. A 16:9 picture that fills its height is 768 wide, so (432 - 768) / 2 = -168 centres it.
  expect(bubble).toMatchObject({ x: 1464, y: 624, width: 432, height: 432, radius: 216 });
  expect(bubble.picture!.x).toBeCloseTo(-168);
  expect(bubble.picture!.width).toBeCloseTo(768);
  const cropRegion = { x: 0.5, y: 0, width: 0.5, height: 1 };
  const half = { ...DEFAULT_WEBCAM_OVERLAY, cropRegion };
  const cropped = layoutWebcamBubble(half, surface, webcamSize, 2);
  const { width, height, picture } = cropped;
  expect(width / height).toBeCloseTo(640 / 720);
  expect(width).toBe(216);
  // The crop starts at the middle of the webcam picture, so that middle has to lie on the bubble's
  // left edge.
  expect(picture!.x + picture!.width / 2).toBeCloseTo(0);
});

test('the native shape is that of the cropped recording', () => {
  const video = { width: 1920, height: 1080 };
  expect(previewAspectRatio(video, { x: 0.25, y: 0, width: 0.5, height: 1 })).toBe(960 / 1080);
  expect(previewAspectRatio(null)).toBe(16 / 9);
});

test('small rules of the panel', () => {
  expect(nextTrackIndex([])).toBe(0);
  // One more than the highest index in use; an entry without an index doesn't disturb the result.
  expect(nextTrackIndex([{ trackIndex: 2 }, {}])).toBe(3);
  expect(neighbouringPosition(0, 10)).toBeCloseTo(1 / 120);
  expect(neighbouringPosition(5, 10)).toBeCloseTo(5 - 1 / 120);
  expect(neighbouringPosition(0, Number.POSITIVE_INFINITY)).toBeCloseTo(1 / 120);
});

test('what the camera shows is told in percent of the film', () => {
  // The cast is enough because `findSeenArea` reads nothing but these two fields.
  const layout = {
    stageSize: { width: 200, height: 100 },
    maskRect: { x: 20, y: 10, width: 160, height: 80 },
  } as SceneLayout;
  const seen = (x: number, y: number, scale: number) =>
    findSeenArea({ layout, camera: { x, y, scale } });
  expect(seen(0, 0, 1)).toEqual({ x: -12.5, y: -12.5, width: 125, height: 125 });
  // The left edge is (200 / 2 - 20) / 160 = 50 % and the right edge (400 / 2 - 20) / 160 = 112.5
  // %, which leaves a width of 62.5.
  expect(seen(-200, -20, 2)).toEqual({ x: 50, y: 0, width: 62.5, height: 62.5 });
});
