/** Scrolls to a row that can hardly be seen: what was just added may be on it. */
export function revealRow(row: HTMLElement, surface: HTMLElement): void {
  const scrollArea = surface.parentElement!;
  const ruler = surface.firstElementChild!;
  const { top, bottom } = scrollArea.getBoundingClientRect();
  const place = row.getBoundingClientRect();
  const above = place.top - (top + ruler.clientHeight);
  const below = place.bottom - bottom;
  if (above < -place.height / 2) scrollArea.scrollTop += above;
  else if (below > place.height / 2) scrollArea.scrollTop += below;
}
