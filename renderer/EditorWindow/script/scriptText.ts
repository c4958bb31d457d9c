import {
  type InstructionsDocument,
  type InstructionsNarration,
  type NarrationParagraph,
  videoNarration,
} from '../../../bridge/records/cloudDocuments';

/** The script as it is shown and typed: a blank line stands between two paragraphs. */
export function scriptText(document: InstructionsDocument | null): string {
  return (videoNarration(document)?.narrations ?? [])
    .map(({ text }) => (typeof text === 'string' ? text.trim() : ''))
    .filter((text) => text !== '')
    .join('\n\n');
}

export function splitScriptParagraphs(text: string): string[] {
  return text
    .split(/\n\s*\n/)
    .map((paragraph) => paragraph.replace(/\s+/g, ' ').trim())
    .filter((paragraph) => paragraph !== '');
}

/** Gives each paragraph the share of the time that its length takes to say. */
export function timeScriptParagraphs(
  paragraphs: readonly string[],
  totalSeconds: number,
): NarrationParagraph[] {
  const weightOf = (text: string) => Math.max(1, text.length);
  const totalWeight = paragraphs.reduce((sum, text) => sum + weightOf(text), 0);
  let start = 0;
  return paragraphs.map((text, index) => {
    const share = (weightOf(text) / totalWeight) * totalSeconds;
    const isLast = index === paragraphs.length - 1;
    const end = isLast ? totalSeconds : Math.round((start + share) * 1000) / 1000;
    const paragraph = { start, end, text };
    start = end;
    return paragraph;
  });
}

function narrationSeconds(document: InstructionsDocument, narration: InstructionsNarration) {
  const { clipStart, clipEnd, narrations } = narration;
  const candidates = [
    Number(clipEnd) - Number(clipStart),
    narrations?.at(-1)?.end,
    document.timeline?.videoDuration,
  ];
  return candidates.find((seconds) => typeof seconds === 'number' && seconds > 0) ?? 0;
}

/** A copy whose narration of the video is changed; everything else stays as the service wrote it. */
export function changeVideoNarration(
  document: InstructionsDocument,
  change: (narration: InstructionsNarration, copy: InstructionsDocument) => void,
): InstructionsDocument {
  const copy = structuredClone(document);
  const narration = videoNarration(copy);
  if (narration) {
    change(narration, copy);
    narration.scriptStatus = 'edited';
  }
  return copy;
}

/** The document with another text, spread anew over the narration's time. */
export function retimeScriptText(
  document: InstructionsDocument,
  text: string,
): InstructionsDocument {
  const paragraphs = splitScriptParagraphs(text);
  return changeVideoNarration(document, (narration, copy) => {
    const total = narrationSeconds(copy, narration);
    const [only] = paragraphs;
    narration.narrations =
      paragraphs.length === 1
        ? [{ start: narration.narrations?.[0]?.start ?? 0, end: total, text: only! }]
        : timeScriptParagraphs(paragraphs, total);
  });
}

/** Where the service has put the spoken script. */
export function generatedNarrationUrl(document: InstructionsDocument): string | null {
  const narration = videoNarration(document);
  const isSpoken = ['speech-generated', 'edited'].includes(narration?.scriptStatus ?? '');
  return (isSpoken && narration?.generatedAudioUrl) || null;
}
