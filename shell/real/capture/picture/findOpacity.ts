/** How far a pixel may be from the mix: each picture is rounded. */
const tolerance = 3;

/**
 * How opaque a window was painted over what lies `below` it, by pixels of 4 bytes: `own` is the window as it
 * is, `seen` what came out. Null where that can't be told, as while the window changes.
 */
export function findOpacity(seen: Buffer, own: Buffer, below: Buffer): number | null {
  const colors = [...seen.keys()].filter((index) => index % 4 < 3);
  let [covered, whole] = [0, 0];
  for (const index of colors) {
    const difference = own[index]! - below[index]!;
    covered += difference * (seen[index]! - below[index]!);
    whole += difference ** 2;
  }
  const opacity = Math.max(0, Math.min(1, Math.round((100 * covered) / whole) / 100));
  const isMix = colors.every((index) => {
    const mixed = below[index]! + opacity * (own[index]! - below[index]!);
    return Math.abs(mixed - seen[index]!) <= tolerance;
  });
  return isMix ? opacity : null;
}
