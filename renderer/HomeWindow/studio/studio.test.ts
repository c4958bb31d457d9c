/*
 * Checks the search and the paging as plain functions on lists made in memory, without rendering
 * anything.
 */
import { expect, test } from 'vitest';
import type { StudioProject } from '../../../bridge/records/cloud';
import { searchStudioVideos, takeStudioPage } from './studioPages';

/**
 * The name doubles as the id.
 */
const videos = (...names: string[]): StudioProject[] =>
  names.map((name) => ({
    id: name,
    name,
    sessionId: null,
    folderId: null,
    createdAt: null,
    updatedAt: null,
  }));

test('a search finds the videos whose names have all of its words', () => {
  const list = videos('Product tour', 'A tour of the product', 'Tour');
  // Order and case don't matter and parts of words count: "prod" is in "Product", but not in
  // "Tour".
  expect(searchStudioVideos(list, '  TOUR prod ').map(({ name }) => name)).toEqual([
    'Product tour',
    'A tour of the product',
  ]);
  // A blank query has no words, so nothing is left out.
  expect(searchStudioVideos(list, ' ')).toHaveLength(3);
});

test('the pages hold twelve videos each, and there is always one', () => {
  const list = videos(...Array.from({ length: 25 }, (_, index) => `${index}`));
  expect(takeStudioPage(list, 2)).toMatchObject({ pageCount: 3, first: 13, last: 24, total: 25 });
  // Page 9 becomes page 3, which starts after 24 videos and holds just the 25th.
  expect(takeStudioPage(list, 9)).toMatchObject({ page: 3, first: 25, last: 25 });
  expect(takeStudioPage([], 0)).toMatchObject({ page: 1, pageCount: 1, videos: [] });
});
