/*
 * Pins down what films are called in several languages, by passing file names and window titles to
 * `nameFilm` after `speak` has set the language. That language is module state, so English is put
 * back after each test, and the second table relies on it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { english, type Locale, loadLanguage } from './catalogs';
import { nameFilm } from './nameFilm';
import { speak } from './say';

beforeEach(() => vi.stubEnv('TZ', 'Europe/Berlin'));
afterEach(() => speak(english));

/**
 * Both moments are 07:15 UTC; Berlin is one hour ahead in January and two in July, hence 08:15 and
 * 09:15.
 */
const winter = 'recording-1798874100000';
const summer = 'recording-1814512500000';

test.each<[Locale, string, string | undefined, string]>([
  ['en', winter, undefined, 'Recording, 2 January, 08:15'],
  ['en', summer, 'Postcards – Editor', 'Postcards – Editor, 2 July, 09:15'],
  ['de', winter, '', 'Aufnahme, 2. Januar, 08:15'],
  ['ko', winter, undefined, '녹화, 1월 2일 08:15'],
  ['zh-TW', winter, undefined, '螢幕錄製，1月2日 08:15'],
  ['en', 'recording-2024', undefined, 'recording-2024'],
  ['en', `${winter}-webcam`, undefined, `${winter}-webcam`],
  ['en', 'Holiday', 'Postcards', 'Holiday'],
])('in %s, the film %s of the window %j is called "%s"', async (locale, file, title, name) => {
  speak(await loadLanguage(locale));
  expect(nameFilm(file, title)).toBe(name);
});

// One family emoji takes 18 bytes, so four and the ellipsis make 75 of the 80 allowed.
test.each([
  ['one\n two\u0007', 'one two'],
  ['\u202etxt.exe', 'txt.exe'],
  ['שלום', 'שלום\u200e'],
  ['👩‍👩‍👧'.repeat(9), `${'👩‍👩‍👧'.repeat(4)}…`],
])('a window called %j is named so that the time behind it stays readable', (title, shown) => {
  expect(nameFilm(winter, title)).toBe(`${shown}, 2 January, 08:15`);
});
