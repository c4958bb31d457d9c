import { pageZoom } from '../../../ui/pageZoom';
import { CLIP_ROW } from '../items/rowIds';

/** Scrolls until all of a row is seen: what was just added may be on it. */
export function revealRow(surface: HTMLElement, rowId: string): void {
  const row = surface.querySelector<HTMLElement>(`[data-row="${rowId}"]`);
  // What is pressed must not move away under the pointer.
  if (!row || row.matches(':active')) return;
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
  if (above < 0) scrollArea.scrollTop += above;
  else if (below > 0) scrollArea.scrollTop += below;
}
