/** The shares of red, green, blue and opacity of a colour, however the page's styles name it. */
function toShares(color: string): number[] {
  // Styles may name it by its lightness and hue. The browser converts it only for an element of the page.
  const probe = document.createElement('i');
  probe.style.color = `color-mix(in srgb, ${color} 100%, black 0%)`;
  document.documentElement.append(probe);
  const [red = 0, green = 0, blue = 0, opacity = 1] =
    getComputedStyle(probe)
      .color.match(/-?[\d.]+(e-?\d+)?/g)
      ?.map(Number) ?? [];
  probe.remove();
  return [red, green, blue, opacity];
}

/** Converting takes an element, so it is done once for each colour. */
const knownColors = new Map<string, string>();

/** What a colour of the page's styles looks like over another, opaque one, as "#rrggbb". */
export function readColor(color: string, ground: string): string {
  const name = `${color} over ${ground}`;
  const known = knownColors.get(name);
  if (known) return known;
  const below = toShares(ground);
  const [red, green, blue, opacity] = toShares(color) as [number, number, number, number];
  const mixed = [red, green, blue].map((share, index) => {
    const part = Math.round((share * opacity + below[index]! * (1 - opacity)) * 255);
    return Math.min(255, Math.max(0, part)).toString(16).padStart(2, '0');
  });
  const read = `#${mixed.join('')}`;
  knownColors.set(name, read);
  return read;
}
