/** The first letter is one of a script that is written from right to left. */
const startsOnTheRight =
  /^\P{L}*[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u;

/** Browsers have to be told, or they put what ends an Arabic sentence at its beginning. */
export function textDirection(text: string): 'ltr' | 'rtl' {
  return startsOnTheRight.test(text) ? 'rtl' : 'ltr';
}
