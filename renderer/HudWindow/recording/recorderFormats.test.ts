/*
 * Checks the pure choices behind a recorder's format, file extension and bitrate with made-up
 * support lists and sizes, so no browser is needed.
 */
import { expect, test } from 'vitest';
import {
  pickRecorderMimeType,
  recordingExtensionForMime,
  screenRecorderBitrate,
} from './recorderFormats';

test('the first type is taken that can be recorded and played', () => {
  const pick = (recordable: string[], playable: string[]) =>
    pickRecorderMimeType(['a', 'b', 'c'], {
      canRecord: (type) => recordable.includes(type),
      canPlay: (type) => playable.includes(type),
    });
  // 'b' can't be played and 'a' can't be recorded, which leaves 'c'; with nothing playable the
  // first recordable one wins.
  expect(pick(['b', 'c'], ['a', 'c'])).toBe('c');
  expect(pick(['b', 'c'], [])).toBe('b');
  expect(pick([], ['a'])).toBeUndefined();
});

test('a file is called by what the recorder really writes', () => {
  expect(recordingExtensionForMime('Video/MP4;codecs=avc1')).toBe('.mp4');
  expect(recordingExtensionForMime('video/x-matroska;codecs=avc1')).toBe('.webm');
});

test('larger pictures get more bits, by their even size', () => {
  // 3839 is rounded down to 3838 and so misses the top step.
  expect([
    screenRecorderBitrate(3841, 2161),
    screenRecorderBitrate(3839, 2160),
    screenRecorderBitrate(2560, 1440),
    screenRecorderBitrate(2559, 1441),
  ]).toEqual([76_500_000, 47_600_000, 47_600_000, 30_600_000]);
});
