import { sayNumber } from '../../locales/say';

export const formatPercent = (value: number) => `${Math.round(value)}%`;
export const formatFactor = (value: number) => `${sayNumber(value, 2)}×`;

// What sliders for the usual kinds of numbers have in common.

export const percent = { max: 100, formatValue: formatPercent };
/** A fraction, told in percent. */
export const share = {
  max: 1,
  step: 0.01,
  formatValue: (value: number) => formatPercent(100 * value),
};
export const factor = { step: 0.05, formatValue: formatFactor };
export const milliseconds = { formatValue: (value: number) => `${Math.round(value)} ms` };
export const pixels = { formatValue: (value: number) => `${Math.round(value)}px` };
