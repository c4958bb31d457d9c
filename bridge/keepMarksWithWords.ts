/**
 * French has a blank before some marks and inside its quotes. A line must not break there, so that none
 * begins with a colon.
 */
export function keepMarksWithWords(text: string): string {
  return text.replace(/ (?=[:;!?»])|(?<=«) /g, '\u00a0');
}
