/*
 * Checks the wording on both sides of the unit borders, against a fixed present and the English
 * texts.
 */
import { expect, test } from 'vitest';
import { say } from '../locales/say';
import { formatRelativeTime } from './formatRelativeTime';

/**
 * Months count from zero, so this is noon on 15 June 2026, local time; eight days earlier is Jun
 * 7.
 */
const now = new Date(2026, 5, 15, 12).getTime();
const minute = 60_000;
const hour = 60 * minute;
const day = 24 * hour;

test.each([
  [-hour, 'Just now'],
  [minute - 1, 'Just now'],
  [minute, '1 minute ago'],
  [59 * minute, '59 minutes ago'],
  [hour, '1 hour ago'],
  [2 * hour, '2 hours ago'],
  [36 * hour, 'Yesterday'],
  [6 * day, '6 days ago'],
  [8 * day, 'Jun 7'],
  [400 * day, 'May 11, 2025'],
])('%i ms ago is called "%s"', (passedMs, expected) => {
  const words = { t: say, locale: 'en' } as const;
  expect(formatRelativeTime(now - passedMs, words, now)).toBe(expected);
  // An ISO string has to read the same as the number.
  expect(formatRelativeTime(new Date(now - passedMs).toISOString(), words, now)).toBe(expected);
});

test.each([null, undefined, '', 'soon'])('%j is no time', (time) => {
  expect(formatRelativeTime(time, { t: say, locale: 'en' }, now)).toBe('');
});
