/*
 * Covers which annotations are on the screen at a time, where they lie after a crop or a camera
 * move, how text is broken into lines, and the shapes of images and arrows. Nothing is really
 * drawn: text is measured by simple functions, mostly 10 units for each UTF-16 unit, so line
 * breaks can be counted by hand. The annotation helper gives every test the same base, of which a
 * test changes only what it is about.
 */
import { expect, test } from 'vitest';
import { DEFAULT_ANNOTATION_STYLE } from '../../project/annotationDefaults';
import { DEFAULT_CROP_REGION } from '../../project/frameDefaults';
import type { AnnotationRegion } from '../../project/types';
import { annotationImageSource, containRect } from './annotationImages';
import {
  activeAnnotationsAt,
  annotationScale,
  placeAnnotation,
  placeInCrop,
  transformRect,
} from './annotationPlacement';
import { arrowPaths, parseArrowPath } from './drawArrow';
import { drawTextAnnotation, wrapText } from './drawTextAnnotation';

/**
 * By default a text from 1000 to 5000 ms in the first row, placed in the uncropped picture.
 * `change` comes last, so it replaces whole fields, also nested ones such as `style`.
 */
function annotation(id: string, change: Partial<AnnotationRegion> = {}): AnnotationRegion {
  return {
    id,
    startMs: 1000,
    endMs: 5000,
    type: 'text',
    content: '',
    position: { x: 25, y: 50 },
    size: { width: 50, height: 20 },
    style: DEFAULT_ANNOTATION_STYLE,
    placedIn: DEFAULT_CROP_REGION,
    zIndex: 1,
    trackIndex: 0,
    ...change,
  };
}

test('annotations show from their start to their end, ordered from bottom to top', () => {
  // All share one row. 'later' begins 1 ms after the first group ends, so they don't touch, while
  // 'next' begins exactly where 'later' ends.
  const all = [
    annotation('top', { zIndex: 5 }),
    annotation('first'),
    annotation('second'),
    annotation('later', { startMs: 5001, endMs: 6000 }),
    annotation('blurred', { startMs: 5500, endMs: 6000, type: 'blur' }),
    annotation('next', { startMs: 6000, endMs: 7000 }),
    annotation('bottom', { zIndex: -1 }),
  ];
  // Without pictureMs the picture counts as shown exactly at its time.
  const idsAt = (timeMs: number, pictureMs?: number) =>
    activeAnnotationsAt(all, timeMs, pictureMs).map(({ id }) => id);
  // Both ends count, so 5000 still shows them. 'first' and 'second' have the same zIndex and keep
  // the order of the list.
  expect(idsAt(5000)).toEqual(['bottom', 'first', 'second', 'top']);
  expect(idsAt(5001)).toEqual(['later']);
  expect(idsAt(999)).toEqual([]);
  // An export may show a picture a little before its time, but never what is to be hidden.
  expect(idsAt(5450)).toEqual(['later', 'blurred']);
  // The blur starts at 5500. At 5400 it is on only because the picture shown belongs to 5500.
  expect(idsAt(5400, 5500)).toEqual(['later', 'blurred']);
  // The blur ended at 6000, but the picture on the screen is from 5990 and still needs it.
  expect(idsAt(6010, 5990)).toEqual(['blurred', 'next']);
  // A picture that stands still is hidden no longer than it was wished.
  expect(idsAt(6500, 5990)).toEqual(['next']);
  // Two texts of a row are never read at once.
  expect(idsAt(6000)).toEqual(['blurred', 'next']);
  // The last millisecond belongs to a block that no other one follows.
  expect(idsAt(7000)).toEqual(['next']);
});

test('an annotation lies on the visible video, keeps its proportion and follows the camera', () => {
  const video = { x: 96, y: 54, width: 960, height: 540 };
  const rect = placeAnnotation(annotation('a'), video);
  // 96 + 25 percent of 960 is 336, and 54 + 50 percent of 540 is 324. The camera then scales first
  // and moves afterwards: 336 * 2 - 100 = 572.
  expect(rect).toEqual({ x: 336, y: 324, width: 480, height: 108 });
  expect(transformRect(rect, { scale: 2, x: -100, y: 50 })).toEqual({
    x: 572,
    y: 698,
    width: 960,
    height: 216,
  });
  const sourceCrop = { x: 0.25, y: 0, width: 0.5, height: 1 };
  // The video is 960 wide, half of the reference width. Text placed in this same crop gets 0.5.
  // Text placed in the full picture gets 1, since the crop shows everything twice as large.
  expect(annotationScale({ ...video, sourceCrop }, { placedIn: sourceCrop })).toBe(0.5);
  expect(annotationScale({ ...video, sourceCrop }, annotation('a'))).toBe(1);
});

test('a blur that the crop cuts ends with the picture, and hides the part that is left', () => {
  const blur = annotation('a', { type: 'blur' });
  // The blur covers 25 to 75 percent of the full width. In the right half that is -50 to 50
  // percent, of which 0 to 50 is left. Its height only doubles, from 20 to 40.
  const crop = { x: 0.5, y: 0.5, width: 0.5, height: 0.5 };
  expect(placeInCrop([blur], crop)).toMatchObject([
    {
      position: { x: 0, y: 0 },
      size: { width: 50, height: 40 },
      style: { borderRadius: 0 },
    },
  ]);
  // This crop begins at 80 percent, beyond the blur's right edge at 75, so nothing is left to
  // hide.
  expect(placeInCrop([blur], { ...crop, x: 0.8, width: 0.2 })).toEqual([]);
});

test.each([
  ['a blank never begins a line', 'aaaa bbbb', 60, ['aaaa', 'bbbb']],
  ['typed line breaks stay, also empty ones', 'a\n\nb c', 60, ['a', '', 'b c']],
  ['indentation stays', '  a', 60, ['  a']],
  ['a word that is too long goes on in the next line', 'a bbbbbbbb c', 50, ['a', 'bbbbb', 'bbb c']],
  ['a Chinese full stop stays with its word', '今天来看新的设置。', 80, ['今天来看新的', '设置。']],
  ['no room at all still ends', 'ab', 5, ['a', 'b']],
  ['an emoji stays whole', '👍🏽👍🏽👍🏽', 50, ['👍🏽', '👍🏽', '👍🏽']],
  ['an emoji without room, too', '👍🏽', 5, ['👍🏽']],
])('wrapping text: %s', (_name, text, maxWidth, lines) => {
  // Each UTF-16 unit is 10 wide. The Chinese text would leave its full stop alone after 8 signs,
  // so the whole last word moves down with it. The thumb with its skin tone has 4 units, so only
  // one fits in 50.
  const wrapped = wrapText(text, maxWidth, (part) => part.length * 10);
  expect(wrapped.map((line) => line.text)).toEqual(lines);
});

test('a text that only just fits breaks at the same places in every size', () => {
  const draw = (scale: number) => {
    const lines: string[] = [];
    // Holds only what drawing a text without a background needs; a call to another canvas method
    // would throw. The width is read from the current font, so the font must be set before
    // anything is measured.
    const context = {
      font: '',
      // Some letters are drawn in whole pixels.
      measureText: (text: string) => ({
        width: text.length * Math.round(Number(context.font.match(/(\S+)px/)![1])),
      }),
      fillText: (line: string) => lines.push(line),
      ...Object.fromEntries(
        ['save', 'restore', 'beginPath', 'rect', 'clip'].map((name) => [name, () => {}]),
      ),
    };
    const text = annotation('text', {
      content: '我们先打开设置然后选择麦克风',
      style: { ...DEFAULT_ANNOTATION_STYLE, fontSize: 32, backgroundColor: 'transparent' },
    });
    drawTextAnnotation(context as never, text, 0, 0, 208 * scale, 900 * scale, scale);
    return lines;
  };
  // A 32 px letter at scale 0.36 would be 11.52 px, which rounding turns into 12. Breaks found at
  // that size would not match those at scale 1, where nothing is rounded.
  for (const scale of [0.36, 0.42, 0.58, 2.1]) expect(draw(scale)).toEqual(draw(1));
});

test('each typed line has its own direction, all over', () => {
  // Each typed line has 14 or more signs and breaks in two at a width of 100. The second part
  // keeps the direction of its typed line, even where it holds only words of the other script.
  const lines = wrapText('Quillary مرحبا\nمرحبا Quillary!', 100, (part) => part.length * 10);
  expect(lines.map(({ direction }) => direction)).toEqual(['ltr', 'ltr', 'rtl', 'rtl']);
});

test('a very long word is not measured again for each of its lines', () => {
  let measured = 0;
  const lines = wrapText('x'.repeat(20_000), 200, (part) => {
    measured += part.length;
    return part.length * 10;
  });
  expect(lines).toHaveLength(1000);
  // With 20 letters to a line there are 1000 lines. Measuring all that is left for each of them
  // would add up to about 10 million letters.
  expect(measured).toBeLessThan(500_000);
});

test('an image is shown whole and centred, and only when the document carries it', () => {
  // The room starts at x = 10, so that an offset left out of the centring would show.
  const room = { x: 10, y: 0, width: 100, height: 100 };
  expect(containRect(200, 100, room)).toEqual({ x: 10, y: 25, width: 100, height: 50 });
  expect(containRect(50, 100, room)).toEqual({ x: 35, y: 0, width: 50, height: 100 });
  const source = (content: string, imageContent?: string) =>
    annotationImageSource({ content, imageContent });
  expect(source('text', 'data:image/png;base64,AA')).toBe('data:image/png;base64,AA');
  expect(source('data:image/png;base64,AA')).toBe('data:image/png;base64,AA');
  expect(source('file:///secret.png')).toBeNull();
});

test('every arrow has its head where it points to', () => {
  for (const [direction, [shaft, ...barbs]] of Object.entries(arrowPaths)) {
    // The first path of an arrow is its shaft, the others are its barbs. Each barb has to begin at
    // the tip, so its first point is compared with the ends of the shaft.
    const ends = parseArrowPath(shaft!, 1, 1).map(({ args }) => args);
    const tips = barbs.map((barb) => parseArrowPath(barb, 1, 1)[0]!.args);
    expect(tips[0]).toEqual(tips[1]);
    expect(ends).toContainEqual(tips[0]);
    const [x, y] = tips[0]!;
    // A straight arrow has its tip at exactly 50 on the other axis, so neither comparison holds
    // there. The direction is part of the array only so that a failure names the arrow.
    expect([direction, x < 50, x > 50, y < 50, y > 50]).toEqual([
      direction,
      direction.includes('left'),
      direction.includes('right'),
      direction.includes('up'),
      direction.includes('down'),
    ]);
  }
  // x is scaled by 2 and y by 0.5. Blanks around the path don't matter, and the closing Z yields
  // no command.
  expect(parseArrowPath(' M 50 20 L 35 35 Z ', 2, 0.5)).toEqual([
    { cmd: 'M', args: [100, 10] },
    { cmd: 'L', args: [70, 17.5] },
  ]);
});
