/**
 * How much larger than usual the menu's "Zoom In" shows the page. Styles, `clientWidth` and scroll
 * positions are measured without it; pointers, `getBoundingClientRect` and the window with it.
 */
export function pageZoom(): number {
  // Read where the menu writes it: to ask for the computed one makes the browser work the styles out.
  return Number(document.documentElement.style.zoom) || 1;
}

/** Where a pointer is in an element, in pixels of its styles. */
export function placeWithin(
  element: Element,
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
): { x: number; y: number } {
  const { left, top } = element.getBoundingClientRect();
  const zoom = pageZoom();
  return { x: (clientX - left) / zoom, y: (clientY - top) / zoom };
}

/** How many pixels of the screen a pixel of the styles takes. */
export function screenFineness(): number {
  return pageZoom() * (window.devicePixelRatio || 1);
}
