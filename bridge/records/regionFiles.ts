/**
 * Every list on the timeline, with the field in which its regions name a file, or null. Whatever an edit
 * names is found, moved, kept and protected by it, and a list that is missing here doesn’t compile.
 */
export const REGION_FILES = {
  clipRegions: null,
  zoomRegions: null,
  speedRegions: null,
  /** Their pictures lie in the project itself. */
  annotationRegions: null,
  audioRegions: 'audioPath',
  autoCaptions: null,
} as const;
