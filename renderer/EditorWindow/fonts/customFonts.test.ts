// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import {
  addCustomFont,
  awaitStoredFonts,
  DuplicateFontError,
  getCustomFonts,
  loadStoredFonts,
} from './customFonts';
import { fontFamilyFromImportUrl, isValidFontImportUrl } from './fontImportUrl';
import type { CustomFont } from './loadCustomFont';

const host = 'https://fonts.googleapis.com';

// Null marks an address that must be refused. Those rows fail for different reasons: the path, the
// missing family, the protocol, the host, and a text that is no address. The first row shows the
// plus sign read as a space and the weights cut off at the colon.
test.each([
  [`${host}/css2?family=Roboto+Mono:wght@400;700&display=swap`, 'Roboto Mono'],
  [`${host}/css?family=Roboto`, 'Roboto'],
  [`${host}/css3?family=Roboto`, null],
  [`${host}/css2?display=swap`, null],
  ['http://fonts.googleapis.com/css2?family=Roboto', null],
  ['https://fonts.example/css2?family=Roboto', null],
  ['Roboto', null],
])('the address %j brings the font %j', (address, family) => {
  expect(isValidFontImportUrl(address)).toBe(family !== null);
  if (family) expect(fontFamilyFromImportUrl(address)).toBe(family);
});

const roboto: CustomFont = {
  id: 'my-font-1',
  name: 'My font',
  fontFamily: 'Roboto',
  importUrl: `${host}/css2?family=Roboto`,
};

// Added fonts are kept in `localStorage`, so without this `roboto` would be a duplicate in the
// next test.
beforeEach(() => localStorage.clear());

test('a font is kept once it can be used, and only once', async () => {
  const load = async () => {};
  await addCustomFont(roboto, load);
  // The id differs, so only the family can give it away, compared without outer spaces and case.
  const again = { ...roboto, id: 'other-2', fontFamily: ' roboto ' };
  await expect(addCustomFont(again, load)).rejects.toThrow(DuplicateFontError);
  const broken = { ...roboto, id: 'lato-3', fontFamily: 'Lato' };
  const fail = () => Promise.reject(new Error('Font load timeout'));
  await expect(addCustomFont(broken, fail)).rejects.toThrow('timeout');
  expect(getCustomFonts()).toEqual([roboto]);
});

test('who needs a font of earlier days can wait until it has come', async () => {
  await addCustomFont(roboto, async () => {});
  let come = () => {};
  loadStoredFonts(
    () =>
      new Promise((resolve) => {
        come = resolve;
      }),
  );
  // Georgia was never stored, so this has to resolve although Roboto is still loading; otherwise
  // the test would hang here.
  await awaitStoredFonts(['Georgia, serif']);
  let hasCome = false;
  const waiting = awaitStoredFonts(['Roboto']).then(() => {
    hasCome = true;
  });
  await Promise.resolve();
  expect(hasCome).toBe(false);
  come();
  await waiting;
});
