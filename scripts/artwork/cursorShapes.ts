/**
 * Cursor drawings in the units of a classic 32-pixel cursor, each placed so that the point it
 * clicks with is the origin.
 */

type CursorPart =
  | { kind: 'line'; points: [number, number][]; width: number }
  | { kind: 'area'; path: string; corner: number };

/**
 * Holds geometry without colours, so that the same drawing serves dark and light inks. All numbers
 * are units around the clicking point, before any scale.
 */
export interface CursorDrawing {
  parts: CursorPart[];
  /** Thin lines inside the shape, such as the gaps between fingers. */
  creases?: CursorPart[];
}

/**
 * Inks are opaque colours here. Parts overlap and are painted over each other, so a translucent
 * colour would show every overlap.
 */
export interface CursorInk {
  fill: string;
  outline: string;
  outlineWidth: number;
}

/**
 * Grows a part through its stroke instead of computing a larger path. A stroke lies half on either
 * side of its path, hence twice `grow`. An area is stroked even without growth, so its visible
 * edge lies `corner` outside the path: with a corner of 1.2 the fill pass strokes 2.4 wide.
 */
function drawPart(part: CursorPart, colour: string, grow: number): string {
  // The round joins are what rounds an area's corners, and the round caps let a line reach half
  // its width beyond its end points. The hands count on both.
  const round = 'stroke-linecap="round" stroke-linejoin="round"';
  if (part.kind === 'area') {
    const width = part.corner * 2 + grow * 2;
    return `<path d="${part.path}" fill="${colour}" stroke="${colour}" stroke-width="${width}" ${round}/>`;
  }
  const points = part.points.map((point) => point.join(',')).join(' ');
  return `<polyline points="${points}" fill="none" stroke="${colour}" stroke-width="${part.width + grow * 2}" ${round}/>`;
}

/** All outlines lie below all fills, so that overlapping parts melt into one silhouette. */
export function inkDrawing(drawing: CursorDrawing, ink: CursorInk): string {
  // Creases come last because the fills would cover them. They take the outline's colour but do
  // not grow, so they stay as thin as they are drawn.
  return [
    ...drawing.parts.map((part) => drawPart(part, ink.outline, ink.outlineWidth)),
    ...drawing.parts.map((part) => drawPart(part, ink.fill, 0)),
    ...(drawing.creases ?? []).map((part) => drawPart(part, ink.outline, 0)),
  ].join('\n    ');
}

const line = (width: number, ...points: [number, number][]): CursorPart => ({
  kind: 'line',
  points,
  width,
});

const area = (corner: number, path: string): CursorPart => ({ kind: 'area', path, corner });

/** An arrow with a tail. `corner` rounds it; its visible tip stays at the origin. */
export const tailedArrow = (corner: number): CursorDrawing => {
  // A rounded corner draws back from the point where its edges would meet.
  const left = corner * 0.38;
  const top = corner * 0.92;
  // Subtracting the corner makes up for the stroke, which adds it again outside the path. With a
  // corner of 1 the left edge ends at 14.6, and the stroke carries it down to 15.6, where it would
  // end without rounding.
  return {
    parts: [
      area(
        corner,
        `M${left} ${top}V${15.6 - corner}L${4.05 - corner * 0.4} ${11.9 - corner * 0.4}` +
          `L${6.35 - corner * 0.3} ${17.2 - corner}L${8.05 - corner * 0.9} ${16.5 - corner}` +
          `L${5.85 - corner * 0.55} ${11.2 - corner}H${11.1 - corner * 1.5}Z`,
      ),
    ],
  };
};

/**
 * The index finger starts at 1.85, half its width of 3.7, so that its round end touches the
 * origin. A different width needs a different start, or the hand no longer clicks with its
 * fingertip.
 */
export const pointingHand: CursorDrawing = {
  parts: [
    line(3.7, [0, 1.85], [0, 11]),
    line(3.5, [3.55, 7.5], [3.55, 12]),
    line(3.4, [6.9, 8.1], [6.9, 12]),
    line(3.1, [9.95, 9.2], [9.95, 12.4]),
    line(3.1, [-3.5, 10.3], [-1.9, 12.3], [1.75, 16.85]),
    area(1.2, 'M-0.65 11.2H10.3V13.2C10.3 15 9.4 16 9.1 17.2H1.9C1.3 16 0 14.8 -0.65 13.2Z'),
  ],
  creases: [
    line(0.75, [1.85, 7.9], [1.85, 11.6]),
    line(0.75, [5.25, 8.8], [5.25, 11.6]),
    line(0.75, [8.5, 9.8], [8.5, 11.9]),
  ],
};

/**
 * The origin lies inside the hand, where the fingers meet the palm. Each crease runs between two
 * neighbouring fingers, whose fills would otherwise merge, so moving a finger means moving the
 * creases beside it.
 */
export const openHand: CursorDrawing = {
  parts: [
    line(3.1, [-4.1, -4.6], [-2.9, 2]),
    line(3.2, [-0.7, -6.6], [-0.3, 2]),
    line(3.2, [2.9, -5.9], [2.5, 2]),
    line(2.9, [6.3, -3.6], [5.25, 2.2]),
    line(3.1, [-6.7, 1.1], [-3.4, 4.4]),
    area(1.2, 'M-3.2 0.6H5.5L5.42 2.6C5.2 4.6 4.1 5.7 3.7 7H-1.7C-2.5 5.7 -3.4 4.9 -4.5 3.3Z'),
  ],
  creases: [
    line(0.7, [-2.4, -3.6], [-1.9, 0.2]),
    line(0.7, [1.15, -4.2], [1.1, 0.2]),
    line(0.7, [4.5, -2.6], [3.95, 0.5]),
  ],
};

/**
 * Built like the open hand with shorter fingers: the longest starts at -3.4 instead of -6.6.
 */
export const closedHand: CursorDrawing = {
  parts: [
    line(3.3, [-3.3, -2.6], [-3, 1]),
    line(3.3, [-0.1, -3.4], [0, 1]),
    line(3.3, [3.1, -3], [3, 1]),
    line(3, [6, -1.7], [5.6, 1.8]),
    line(3, [-5.3, 1.1], [-3.6, 3.4]),
    area(1.2, 'M-3.6 0H5.9V2.4C5.9 4.3 5 5 4.7 6.2H-1.8C-2.5 5 -3.9 4 -4.2 3Z'),
  ],
  creases: [
    line(0.7, [-1.7, -2.2], [-1.6, 0.1]),
    line(0.7, [1.5, -2.5], [1.5, 0.1]),
    line(0.7, [4.6, -1.7], [4.4, 0.3]),
  ],
};

/**
 * Two mirrored halves that share the stem from -6 to 6. A change to one half has to be repeated in
 * the other with the sign of x reversed.
 */
export const textBeam: CursorDrawing = {
  parts: [
    line(1.15, [-2.9, -7.3], [-1.2, -7.2], [0, -6], [0, 6], [-1.2, 7.2], [-2.9, 7.3]),
    line(1.15, [2.9, -7.3], [1.2, -7.2], [0, -6], [0, 6], [1.2, 7.2], [2.9, 7.3]),
  ],
};

export const crosshair: CursorDrawing = {
  parts: [line(1.15, [-7.4, 0], [7.4, 0]), line(1.15, [0, -7.4], [0, 7.4])],
};

/**
 * Swaps the axes, which mirrors at the diagonal. The double arrow is symmetrical, so this looks
 * like a quarter turn: the tip at 8, 0 goes to 0, 8.
 */
const turn = ([x, y]: [number, number]): [number, number] => [y, x];

/**
 * Lays the arrow out along the horizontal axis and sends each point through `place`, so both
 * directions keep the same shape.
 */
function doubleArrow(place: (point: [number, number]) => [number, number]): CursorDrawing {
  // `side` is -1 or 1 and mirrors the head. Its base lies at 4.6 while the shaft runs to 5, so the
  // two overlap and leave no gap.
  const head = (side: number) => {
    const [tip, upper, lower] = [
      [side * 8, 0],
      [side * 4.6, -3.3],
      [side * 4.6, 3.3],
    ].map((point) => place(point as [number, number]).join(' '));
    return area(0.55, `M${tip}L${upper}L${lower}Z`);
  };
  return { parts: [line(1.9, place([-5, 0]), place([5, 0])), head(-1), head(1)] };
}

export const resizeEastWest = doubleArrow((point) => point);
export const resizeNorthSouth = doubleArrow(turn);

const barredDisc = (x: number, y: number, radius: number): CursorPart[] => {
  // Measured along each axis, so the bar's ends lie 0.68 × √2, about 0.96 of the radius, from the
  // centre and disappear in the ring's stroke.
  const bar = radius * 0.68;
  // The ring is a line of 48 steps of 7.5 degrees. The 49th point falls on the first one and
  // closes it, since a polyline does not close itself.
  const ring = Array.from({ length: 49 }, (_, step): [number, number] => {
    const angle = (step / 24) * Math.PI;
    return [x + radius * Math.cos(angle), y + radius * Math.sin(angle)];
  });
  const width = radius * 0.4;
  return [line(width, ...ring), line(width, [x - bar, y - bar], [x + bar, y + bar])];
};

/**
 * Centred on the origin, so it belongs on a hotspot in the middle of the canvas.
 */
export const notAllowed: CursorDrawing = { parts: barredDisc(0, 0, 6) };

/** For places where nothing can be dropped. */
export const withNotAllowedBadge = (arrow: CursorDrawing): CursorDrawing => ({
  parts: [...arrow.parts, ...barredDisc(12.4, 13.2, 3.5)],
});
