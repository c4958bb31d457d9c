/**
 * How much larger than usual the menu's "Zoom In" shows the page. Styles, `clientWidth` and scroll
 * positions are measured without it; pointers, `getBoundingClientRect` and the window with it.
 */
export function pageZoom(): number {
  // Only browsers know it.
  return document.documentElement.currentCSSZoom ?? 1;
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
