/** Scripts that put no blanks between words. */
export const unspacedScript =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

/** Marks that belong to what stands before them; so do small and lengthened kana. */
const closing = String.raw`\p{Pe}\p{Pf}!?.,:;…%‰°。、，．・：；！？％،؛؟।॥ๆฯ々ー〜ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮヵヶ`;
const startsWithClosing = new RegExp(`^[${closing}]`, 'u');
/** In French, a blank stands before them. */
const isOnlyClosing = new RegExp(`^[${closing}]+$`, 'u');
const endsWithOpening = /[\p{Ps}\p{Pi}¿¡]$/u;
const isOnlyOpening = /^[\p{Ps}\p{Pi}¿¡]+$/u;

/** Blanks at which a line may break. Others, as before the unit of "100 €", hold words together. */
export const breakingBlank = /[^\S\u00A0\u202F\u2007\uFEFF]+/u;
const chunks = new RegExp(`${breakingBlank.source}|(?:(?!${breakingBlank.source}).)+`, 'gsu');

const segmenter = new Intl.Segmenter(undefined, { granularity: 'word' });

/** Parts of a text without blanks between which a line may break. */
function splitUnspaced(chunk: string): string[] {
  if (!unspacedScript.test(chunk)) return [chunk];
  const parts: string[] = [];
  for (const { segment } of segmenter.segment(chunk)) {
    const last = parts.at(-1);
    const isBound =
      last !== undefined &&
      (startsWithClosing.test(segment) ||
        endsWithOpening.test(last) ||
        !(
          unspacedScript.test(segment) ||
          unspacedScript.test(last) ||
          endsWithOpening.test(segment)
        ));
    if (isBound) parts[parts.length - 1] = last + segment;
    else parts.push(segment);
  }
  return parts;
}

/**
 * Pieces of a line of text between which it may be broken, each with the blanks behind it: never before a
 * closing mark, never behind an opening one, and in scripts without blanks between words.
 */
export function splitAtLineBreaks(text: string): string[] {
  const pieces: string[] = [];
  let isBound = true;
  for (const chunk of text.match(chunks) ?? []) {
    const isBlank = breakingBlank.test(chunk);
    const [first = '', ...others] = isBlank ? [chunk] : splitUnspaced(chunk);
    if (pieces.length > 0 && (isBlank || isBound || isOnlyClosing.test(chunk))) {
      pieces[pieces.length - 1] += first;
    } else {
      pieces.push(first);
    }
    pieces.push(...others);
    if (!isBlank) isBound = isOnlyOpening.test(chunk);
    else if (pieces.length === 1 && pieces[0] === chunk) isBound = true;
  }
  return pieces;
}
