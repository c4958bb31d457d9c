/**
 * Turns numbers into short labels with a unit, rounded to whole numbers except for factors: 0.256
 * as a share gives "26%", and a factor of 1.5 gives "1.50×".
 */
export const formatPercent = (value: number) => `${Math.round(value)}%`;
/** Of a fraction. */
export const formatShare = (value: number) => formatPercent(100 * value);
export const formatFactor = (value: number) => `${value.toFixed(2)}×`;
export const formatMs = (value: number) => `${Math.round(value)} ms`;
export const formatPx = (value: number) => `${Math.round(value)}px`;
