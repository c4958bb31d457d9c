import { english, type Language } from './catalogs';
import type { Translate } from './messages';
import { translateMessage } from './translateMessage';

/** A page speaks one language at a time. */
let spoken = english;

export function speak(language: Language): void {
  spoken = language;
}

export const spokenLocale = () => spoken.locale;

/**
 * The one way to say a text outside of components, such as in a notice. Components use `t` of
 * `useI18n`, which draws them anew when the language changes; a function that a component calls
 * while it is drawn gets its `t`.
 */
export const say: Translate = (key, values) => translateMessage(spoken.texts, key, values);

/** A number with so many decimals, as the language writes it. */
export const sayNumber = (value: number, decimals: number, atLeast = decimals): string =>
  value.toLocaleString(spoken.locale, {
    minimumFractionDigits: atLeast,
    maximumFractionDigits: decimals,
    useGrouping: false,
  });

/** "1.5×" for a speed or a zoom. */
export const sayTimes = (factor: number): string => `${sayNumber(factor, 2, 0)}×`;

/** Whether the language counts so many things as it counts one. */
export const isSingular = (count: number): boolean =>
  new Intl.PluralRules(spoken.locale).select(count) === 'one';
