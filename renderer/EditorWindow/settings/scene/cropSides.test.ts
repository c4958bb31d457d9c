/*
 * Applies cuts to an uncropped region one after another and reads them back as percents.
 */
import { expect, test } from 'vitest';
import { type CropSide, cropSide, getCropInsets } from './cropSides';

test('each side is cut where its slider says, and never the whole picture', () => {
  const full = { x: 0, y: 0, width: 1, height: 1 };
  const cuts: [CropSide, number][] = [
    ['left', 10],
    ['right', 20],
    ['top', 50],
    ['bottom', 50],
  ];
  // The order matters: after 50 off the top, another 50 off the bottom would leave nothing, so 5%
  // remains and the bottom reads 45.
  const crop = cuts.reduce((cut, [side, percent]) => cropSide(cut, side, percent), full);
  expect(getCropInsets(crop)).toEqual({ left: 10, right: 20, top: 50, bottom: 45 });

  // The other edge stays where it was.
  const later = cropSide(crop, 'top', 48);
  expect(later.y + later.height).toBeCloseTo(crop.y + crop.height, 9);
});
