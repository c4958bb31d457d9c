/*
 * Checks placeProjectBrowser with a panel 300 high and anchors close to the window's edges, in a
 * low window and without an anchor.
 */
import { expect, test } from 'vitest';
import { placeProjectBrowser } from './placeProjectBrowser';

const view = { width: 1280, height: 800 };

// At the bottom right there is more room above (680 against the minimum of 120), so top is 700 -
// 300 - 8 = 392, and left is cut from 995 to 988.
test.each([
  {
    situation: 'a button at the top left',
    anchor: { top: 6, bottom: 38, right: 44 },
    place: { top: 46, left: 12, maxHeight: 400 },
  },
  {
    situation: 'a button at the bottom right',
    anchor: { top: 700, bottom: 740, right: 1275 },
    place: { top: 392, left: 988, maxHeight: 400 },
  },
  {
    situation: 'a button in a low window',
    view: { width: 800, height: 220 },
    anchor: { top: 90, bottom: 130, right: 500 },
    place: { top: 88, left: 220, maxHeight: 120 },
  },
  { situation: 'no anchor', anchor: null, place: { top: 56, left: 984, maxHeight: 400 } },
])('the panel stays inside the window with $situation', ({ place, ...input }) => {
  // The input is spread last, so a case with its own view replaces the shared one.
  expect(placeProjectBrowser({ view, panelHeight: 300, ...input })).toEqual(place);
});
