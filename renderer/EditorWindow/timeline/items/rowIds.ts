export const CLIP_ROW = 'row-clip';
export const ZOOM_ROW = 'row-zoom';
export const CAPTION_ROW = 'row-captions';

/** From the first track down. */
export const compareRowIds = (a: string, b: string) => a.localeCompare(b, 'en', { numeric: true });

/** The rows of a kind of region that lies on several tracks. */
function trackRows(prefix: string) {
  return {
    rowId: (track: number) => `${prefix}-${Math.max(0, Math.floor(track))}`,
    trackOf: (id: string) => Math.max(0, Number.parseInt(id.slice(prefix.length + 1), 10) || 0),
  };
}

export const { rowId: annotationRowId, trackOf: annotationTrackFromRowId } =
  trackRows('row-annotation');

export const { rowId: audioRowId, trackOf: audioTrackFromRowId } = trackRows('row-audio');
