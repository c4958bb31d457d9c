import type { Size, SolidPart } from '../../shell';

const blue = '37 99 235';
const light = '117 166 255';
const ringWidth = 3;

interface HighlightLook {
  /** The window ends where the screen does, so its border has no round corners. */
  isFlush: boolean;
  /** The window lets what lies below shine through. */
  isBlended: boolean;
}

/** A bright arc that runs once round the window's edge, then fades. */
export function highlightPage({ isFlush, isBlended }: HighlightLook): string {
  const glow = isFlush
    ? 'inset: 0; border-width: 3px; border-radius: 0;'
    : 'inset: -4px; border-width: 6px; border-radius: 14px;';
  return `<!doctype html>
<title></title>
<style>
  @property --turn { syntax: '<angle>'; initial-value: 0deg; inherits: false; }
  html { background: ${isBlended ? 'transparent' : `rgb(${blue})`}; }
  body { margin: 0; height: 100vh; overflow: hidden; }
  .ring {
    position: fixed; box-sizing: border-box; border-style: solid; border-color: transparent;
    mask: conic-gradient(#000 0 0) padding-box exclude, conic-gradient(#000 0 0) border-box;
    animation: turn 1.2s linear forwards, fade 1.6s ease-out forwards;
  }
  .glow {
    ${glow} filter: blur(8px);
    background: conic-gradient(from var(--turn), transparent 65%, rgb(${blue} / 30%) 78%,
      rgb(${light} / 50%) 85%, rgb(${blue} / 30%) 92%, transparent) border-box;
  }
  .edge {
    inset: 0; border-width: ${ringWidth}px; border-radius: ${isFlush ? 0 : 10}px;
    background: conic-gradient(from var(--turn), transparent 60%, rgb(${blue} / 15%) 70%,
      rgb(${blue} / 90%) 80%, rgb(${light}) 85%, rgb(${blue} / 90%) 90%, rgb(${blue} / 15%) 95%,
      transparent) border-box;
  }
  @keyframes turn { to { --turn: 360deg; } }
  @keyframes fade { 0%, 60% { opacity: 1; } to { opacity: 0; } }
</style>
${isBlended ? '<div class="ring glow"></div>' : ''}
<div class="ring edge"></div>
<!-- A browser tells of its first picture only when there is more in it than colours. -->
<svg width="1" height="1" fill="rgb(${blue})"><path d="M0 0h1v1H0z"/></svg>`;
}

/** How far a corner's edge lies inside at a row, counted from the corner's end. */
function cornerInset(radius: number, row: number): number {
  if (row >= radius) return 0;
  const distance = radius - row - 0.5;
  return Math.round(radius - Math.sqrt(radius * radius - distance * distance));
}

/** All that is left of the window where it can't be blended: its border, in rows at the corners. */
export function highlightRing({ width, height }: Size, radius: number): SolidPart[] {
  const rows = Math.max(radius, ringWidth);
  const sides = (y: number, partHeight: number, start: number, end: number): SolidPart[] => [
    { x: start, y, width: end - start, height: partHeight, radius: 0 },
    { x: width - end, y, width: end - start, height: partHeight, radius: 0 },
  ];
  const corners = Array.from({ length: rows }, (_, row) => {
    const start = cornerInset(radius, row);
    const end =
      row < ringWidth
        ? Math.ceil(width / 2)
        : ringWidth + cornerInset(radius - ringWidth, row - ringWidth);
    return [...sides(row, 1, start, end), ...sides(height - 1 - row, 1, start, end)];
  });
  return [...corners.flat(), ...sides(rows, height - 2 * rows, 0, ringWidth)];
}
