/*
 * Picks the wording by testing the age from the smallest unit up, so each test relies on those
 * before it having returned.
 */
import type { I18nContextValue } from '../locales/i18n';

const minuteMs = 60_000;
const hourMs = 60 * minuteMs;
const dayMs = 24 * hourMs;

/** How long ago something was, in words; the date once that is easier to grasp. */
export function formatRelativeTime(
  time: number | string | null | undefined,
  { t, locale }: Pick<I18nContextValue, 't' | 'locale'>,
  now = Date.now(),
): string {
  // Null would otherwise become 1970. Zero counts as no time too.
  const then = new Date(time || Number.NaN);
  const passedMs = now - then.getTime();
  if (Number.isNaN(passedMs)) return '';
  // A time in the future has a negative age and ends here.
  if (passedMs < minuteMs) return t('home.time.now');
  const some = (unitMs: number, one: 'minute' | 'hour', many: 'minutes' | 'hours') => {
    const count = Math.floor(passedMs / unitMs);
    return count === 1 ? t(`home.time.${one}`) : t(`home.time.${many}`, { count });
  };
  if (passedMs < hourMs) return some(minuteMs, 'minute', 'minutes');
  if (passedMs < dayMs) return some(hourMs, 'hour', 'hours');
  // Days are spans of 24 hours, not calendar days: 36 hours give 1.
  const days = Math.floor(passedMs / dayMs);
  if (days === 1) return t('home.time.yesterday');
  if (days < 7) return t('home.time.days', { count: days });
  const isThisYear = then.getFullYear() === new Date(now).getFullYear();
  return then.toLocaleDateString(locale === 'en' ? 'en-US' : locale, {
    month: 'short',
    day: 'numeric',
    ...(!isThisYear && { year: 'numeric' }),
  });
}
