import { say, spokenLocale } from './say';

/** Files carry the start of their recording, in milliseconds since 1970. */
const recordingName = /^recording-(\d{13})$/;

/** As much of a window's title as leaves room for the time in the longest file name of every disk. */
const longestTitleBytes = 80;

const bytesOf = (text: string) => new TextEncoder().encode(text).length;

/** Cut between letters as people see them: an emoji may consist of many characters. */
function shorten(title: string): string {
  if (bytesOf(title) <= longestTitleBytes) return title;
  let start = '';
  for (const { segment } of new Intl.Segmenter().segment(title)) {
    if (bytesOf(`${start}${segment}…`) > longestTitleBytes) break;
    start += segment;
  }
  return `${start.trimEnd()}…`;
}

function cleanTitle(title: string): string {
  // Marks that turn the direction of writing would also turn what follows them.
  const cleaned = title.replace(/[\u202a-\u202e\u2066-\u2069]/g, '').replace(/[\s\p{Cc}]+/gu, ' ');
  const short = shorten(cleaned.trim());
  // The day behind Hebrew or Arabic words would be torn apart without a mark for "from left to right".
  return /[\p{Script=Hebrew}\p{Script=Arabic}]/u.test(short) ? `${short}\u200e` : short;
}

/**
 * What people call a film: a recording by the window that was recorded and by its time, everything else by
 * its file, whose name is given without an extension.
 */
export function nameFilm(fileName: string, windowTitle?: string | null): string {
  const startedAt = recordingName.exec(fileName)?.[1];
  if (!startedAt) return fileName;
  const date = new Date(Number(startedAt));
  const locale = spokenLocale();
  return say('common.film.name', {
    title: cleanTitle(windowTitle ?? '') || say('common.film.recording'),
    day: date.toLocaleDateString(locale === 'en' ? 'en-GB' : locale, {
      day: 'numeric',
      month: 'long',
    }),
    time: date.toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }),
  });
}
