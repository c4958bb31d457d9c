import type { StudioProject } from '../../../bridge/records/cloud';

const PAGE_SIZE = 12;

/** The videos whose names have all the words of the query. */
export function searchStudioVideos(
  videos: readonly StudioProject[],
  query: string,
): readonly StudioProject[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  return videos.filter(({ name }) => words.every((word) => name.toLowerCase().includes(word)));
}

export interface StudioPage {
  videos: readonly StudioProject[];
  /** The wanted page, or the nearest that there is; the first one is 1. */
  page: number;
  pageCount: number;
  /** The places of the first and last video in the whole list. */
  first: number;
  last: number;
  total: number;
}

export function takeStudioPage(videos: readonly StudioProject[], wantedPage: number): StudioPage {
  const pageCount = Math.max(1, Math.ceil(videos.length / PAGE_SIZE));
  const page = Math.min(pageCount, Math.max(1, wantedPage));
  const start = PAGE_SIZE * (page - 1);
  const shown = videos.slice(start, start + PAGE_SIZE);
  return {
    videos: shown,
    page,
    pageCount,
    first: start + 1,
    last: start + shown.length,
    total: videos.length,
  };
}
