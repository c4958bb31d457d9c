/** "native" is the source video's own ratio. */
export const ASPECT_RATIO_PRESETS = [
  'native',
  '16:9',
  '9:16',
  '1:1',
  '4:3',
  '4:5',
  '16:10',
  '10:16',
] as const;

export const DEFAULT_ASPECT_RATIO = '16:9';

const FALLBACK_RATIO = 16 / 9;
/** The longest frame: the length of its longer side, divided by that of the shorter one. */
const EXTREME_RATIO = 100;

function parseRatio(aspectRatio: string): number | null {
  const match = /^(\d+):(\d+)$/.exec(aspectRatio);
  if (!match) return null;
  const ratio = Number(match[1]) / Number(match[2]);
  return 1 / EXTREME_RATIO <= ratio && ratio <= EXTREME_RATIO ? ratio : null;
}

export function isAspectRatioPreset(aspectRatio: string): boolean {
  return (ASPECT_RATIO_PRESETS as readonly string[]).includes(aspectRatio);
}

export function isCustomAspectRatio(aspectRatio: string): boolean {
  return !isAspectRatioPreset(aspectRatio) && parseRatio(aspectRatio) !== null;
}

/** Width divided by height. */
export function getAspectRatioValue(aspectRatio: string, nativeRatio = FALLBACK_RATIO): number {
  if (aspectRatio === 'native') return nativeRatio > 0 ? nativeRatio : FALLBACK_RATIO;
  return parseRatio(aspectRatio) ?? FALLBACK_RATIO;
}
