import { pageZoom } from '../../../ui/pageZoom';
import { CLIP_ROW } from '../items/rowIds';

/** Scrolls to a row that can hardly be seen: what was just added may be on it. */
export function revealRow(surface: HTMLElement, rowId: string): void {
  const row = surface.querySelector<HTMLElement>(`[data-row="${rowId}"]`);
  if (!row) return;
  const scrollArea = surface.parentElement!;
  const ruler = surface.firstElementChild!;
  const { top, bottom } = scrollArea.getBoundingClientRect();
  const place = row.getBoundingClientRect();
  // The row of clips stays in sight below the ruler, and covers what is scrolled under it.
  const clips = surface.querySelector(`[data-row="${CLIP_ROW}"]`);
  const covered = row === clips ? 0 : (clips?.clientHeight ?? 0);
  const zoom = pageZoom();
  const above = (place.top - top) / zoom - ruler.clientHeight - covered;
  const below = (place.bottom - bottom) / zoom;
  if (above < -row.offsetHeight / 2) scrollArea.scrollTop += above;
  else if (below > row.offsetHeight / 2) scrollArea.scrollTop += below;
}
