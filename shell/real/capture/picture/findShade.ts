/** How far a pixel may be from the mix: a window that is all hidden is drawn as if nobody dimmed it. */
const tolerance = 6;

/** How far two colours have to be apart, for their mix to tell how much it has of each. */
const leastDifference = 10;

/** A window that is shown is seen. Nothing of it may be there yet when a compositor is late. */
const leastShare = 0.1;

/** How much of one picture over another makes a third one, by their colours; null where none does, or every one. */
function findShare(mixed: number[], upper: number[], lower: number[]): number | null {
  let [covered, whole] = [0, 0];
  for (const [index, color] of lower.entries()) {
    const difference = upper[index]! - color;
    covered += difference * (mixed[index]! - color);
    whole += difference ** 2;
  }
  if (whole < lower.length * leastDifference ** 2) return null;
  const share = Math.max(leastShare, Math.min(1, Math.round((100 * covered) / whole) / 100));
  const isMix = lower.every((color, index) => {
    const expected = color + share * (upper[index]! - color);
    return Math.abs(expected - mixed[index]!) <= tolerance;
  });
  return isMix ? share : null;
}

/** How a compositor shows a window. */
export interface Shade {
  opacity: number;
  /** It is darkened and hides what lies below it, which otherwise shines through. */
  isDark: boolean;
}

export const unshaded: Shade = { opacity: 1, isDark: false };

/**
 * How a window was painted over what lies `below` it, by pixels of 4 bytes: `own` is the window as it is,
 * `seen` what came out. Null where that can't be told.
 */
export function findShade(...images: [seen: Buffer, own: Buffer, below: Buffer]): Shade | null {
  const [seen, own, below] = images.map((image) => [...image].filter((_, index) => index % 4 < 3));
  const brightness = findShare(seen!, own!, Array(own!.length).fill(0));
  // A window without a pattern may look the same either way. What it hides must not be shown then.
  if (brightness !== null && brightness < 1) return { opacity: brightness, isDark: true };
  const opacity = findShare(seen!, own!, below!);
  return opacity === null ? null : { opacity, isDark: false };
}
