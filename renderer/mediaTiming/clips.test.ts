/*
 * Checks how clips and trims are derived from each other, when the automatic clip may grow, and
 * how new region ids are numbered. Inputs are plain literals in milliseconds, and the expected
 * lists also fix the order and the ids of the results.
 */
import { describe, expect, test } from 'vitest';
import { nextRegionIdNumber } from '../project/regionIds';
import type { ClipRegion } from '../project/types';
import {
  deriveClipsFromTrimRegions,
  deriveTrimRegionsFromClips,
  extendAutoFullTrackClip,
} from './clips';

const clip = (id: string, startMs: number, endMs: number, rest?: Partial<ClipRegion>) => ({
  id,
  startMs,
  endMs,
  speed: 1,
  ...rest,
});

test('the trims cover exactly the source that no clip shows', () => {
  // Clip b lies at 5000 on the timeline but shows 3000 to 4000 of the source, and it is listed
  // before a: gaps are sought in source time, after sorting.
  const clips = [clip('b', 5000, 6000, { sourceStartMs: 3000 }), clip('a', 0, 2000)];
  expect(deriveTrimRegionsFromClips(clips, 5000)).toEqual([
    { id: 'trim-gap-1', startMs: 2000, endMs: 3000 },
    { id: 'trim-gap-2', startMs: 4000, endMs: 5000 },
  ]);
  // The end of b at 2000 must not pull the covered part back from 3000, or footage that a shows
  // would count as cut.
  const overlapping = [clip('a', 0, 3000), clip('b', 1000, 2000)];
  expect(deriveTrimRegionsFromClips(overlapping, 5000)).toEqual([
    { id: 'trim-gap-1', startMs: 3000, endMs: 5000 },
  ]);
  expect(deriveTrimRegionsFromClips([clip('a', 0, 5000)], 5000)).toEqual([]);
  // No clips means no trims, not one trim over everything.
  expect(deriveTrimRegionsFromClips([], 5000)).toEqual([]);
});

test('a project that stores only trims gets clips around them', () => {
  const trims = [
    { id: 'x', startMs: 1000, endMs: 5000 },
    { id: 'y', startMs: 2000, endMs: 3000 },
  ];
  expect(deriveClipsFromTrimRegions(trims, 8000)).toEqual([
    clip('clip-1', 0, 1000),
    clip('clip-2', 5000, 8000),
  ]);
  expect(deriveClipsFromTrimRegions([], 8000)).toEqual([clip('clip-1', 0, 8000)]);
});

describe('the automatic full-length clip', () => {
  const auto = clip('clip-1', 0, 5000);

  test('grows with the video', () => {
    expect(extendAutoFullTrackClip([auto], 'clip-1', 5000, 7000)).toEqual([
      clip('clip-1', 0, 7000),
    ]);
  });

  // Each case breaks one condition of an untouched clip: the count, start, speed, end or id.
  test.each([
    ['split', [clip('clip-1', 0, 2000), clip('clip-2', 2000, 5000)]],
    ['moved', [clip('clip-1', 100, 5000)]],
    ['sped up', [{ ...auto, speed: 2 }]],
    ['shortened', [clip('clip-1', 0, 4000)]],
    ['replaced', [clip('clip-9', 0, 5000)]],
  ])('stays as it is once it was %s', (_, clips) => {
    expect(extendAutoFullTrackClip(clips, 'clip-1', 5000, 7000)).toBeNull();
  });

  test('never shrinks', () => {
    expect(extendAutoFullTrackClip([auto], 'clip-1', 5000, 5000)).toBeNull();
  });
});

test('numbering goes on after the largest id of the same kind', () => {
  // The numbers are compared as numbers, so 10 beats 3.
  expect(nextRegionIdNumber('zoom', ['zoom-3', 'zoom-10', 'zoom-x', 'clip-40'])).toBe(11);
  expect(nextRegionIdNumber('zoom', ['clip-40'])).toBe(1);
});
