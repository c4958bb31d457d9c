/*
 * Draws a bright window into a black picture and checks where `findWindowArea` sees it, in shares
 * of the picture's size, or that it sees none.
 */
import { expect, test } from 'vitest';
import { findWindowArea } from './findWindowArea';

interface Room {
  top: number;
  bottom: number;
  left: number;
  right: number;
}

/** The brightness of a picture that holds a window of 200 × 100 with this room around it. */
function draw({ top, bottom, left, right }: Room, contentHeight = 100) {
  const [width, height] = [left + 200 + right, top + 100 + bottom];
  const picture = new Uint8Array(width * height).fill(16);
  for (let y = top; y < top + contentHeight; y += 1) {
    picture.fill(90, y * width + left, (y + 1) * width - right);
  }
  return { width, height, area: findWindowArea(picture, width, height) };
}

const gtk3 = { top: 23, bottom: 29, left: 26, right: 26 };

// The room above and below adds up to about that at both sides: 23 + 29 = 26 + 26 for GTK 3. With
// only 30 bright lines, 99 black ones follow, of which 70 still count as window.
test.each([
  ['of GTK 3', gtk3, 100],
  ['of GTK 4', { top: 12, bottom: 16, left: 14, right: 14 }, 100],
  ['of Chromium', { top: 10, bottom: 15, left: 12, right: 12 }, 100],
  ['of an odd size', { ...gtk3, bottom: 28, right: 25 }, 100],
  ['that is black below its title', gtk3, 30],
])('a window %s is found within the room for its shadow', (_, room, contentHeight) => {
  const { width, height, area } = draw(room, contentHeight);
  expect(area).toEqual({
    x: room.left / width,
    y: room.top / height,
    width: 200 / width,
    height: 100 / height,
  });
});

// The take in the middle fails because 20 lines above are less than 0.6 × 60, the few words
// because 300 columns on the right exceed the 10 on the left.
test.each([
  ['that fills its picture', { top: 0, bottom: 0, left: 0, right: 0 }, 100],
  ['with black at its sides', { top: 0, bottom: 0, left: 26, right: 26 }, 100],
  ['with a take in its middle', { top: 20, bottom: 20, left: 60, right: 60 }, 100],
  ['with a few words on black', { top: 10, bottom: 60, left: 10, right: 300 }, 100],
  ['that is all black', gtk3, 0],
])('a window %s is left as it is', (_, room, contentHeight) => {
  expect(draw(room, contentHeight).area).toBeNull();
});
