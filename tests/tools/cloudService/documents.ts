/*
 * Makes up the documents that the pretend service answers with. `writeScript` spreads fixed
 * sentences over a recording; `spokenText` and `writeArticle` read that script back, and
 * `exportArticle` turns the article into Markdown, RTF or HTML. The functions keep no state, and
 * the same input gives the same document, so tests can rely on exact texts.
 */
import type {
  InstructionArticle,
  InstructionsDocument,
} from '../../../bridge/records/cloudDocuments';

/** What the service "hears" in every recording. */
const sentences = [
  'Welcome! In this short video we look at how everything fits together.',
  'First, open the page you want to work on. The menu on the left takes you there.',
  'Now change what you need. Every change is saved for you.',
  'That is all. Share the result with your team, and see you next time.',
];

export function writeScript(sessionId: string, seconds: number): InstructionsDocument {
  // Equal shares without gaps: with 20 seconds and four sentences a share is 5, and the second
  // sentence runs from 5 to 10.
  const share = seconds / sentences.length;
  return {
    sessionId,
    language: 'en',
    videoDuration: seconds,
    timeline: { videoDuration: seconds, aspectRatio: 'original' },
    narrations: [
      {
        clipName: 'video',
        clipId: 1001,
        clipStart: 0,
        clipEnd: seconds,
        voiceId: 'slt',
        scriptStatus: 'transcribed',
        generatedAudioUrl: null,
        audioVersion: 1,
        narrations: sentences.map((text, index) => ({
          start: index * share,
          end: (index + 1) * share,
          text,
        })),
      },
    ],
  };
}

export function spokenText(script: InstructionsDocument): string {
  // Reads the first clip alone, the one `writeScript` fills; without it the text is empty.
  return (script.narrations?.[0]?.narrations ?? []).map(({ text }) => text).join('\n');
}

/** Good enough to tell that something has happened. */
export function translate<Document>(document: Document, language: string): Document {
  // The mark replaces an earlier one and doesn't pile up: "[de] Hello" translated to "fr" becomes
  // "[fr] Hello". `JSON.stringify` visits nested values too, and parsing its text gives a copy, so
  // the document passed in stays as it was.
  const mark = `[${language}] `;
  const text = JSON.stringify(document, (key, value: unknown) =>
    ['text', 'title', 'heading', 'body'].includes(key) && typeof value === 'string'
      ? mark + value.replace(/^\[\w+\] /, '')
      : value,
  );
  return JSON.parse(text) as Document;
}

export function writeArticle(
  title: string,
  script: InstructionsDocument,
  pictureAt: (seconds: number) => string,
): InstructionArticle {
  // A sentence pair is split at ". ": "First, open the page you want to work on" becomes the bold
  // run, and the rest follows on a new line. The welcome has no such place, so it is bold as a
  // whole and its second run is a bare line break. The picture comes from the middle: a paragraph
  // from 5 to 10 asks for 7.5.
  const paragraphs = script.narrations?.[0]?.narrations ?? [];
  return {
    title,
    sourceMeta: { url: 'https://www.quillary.example/tour' },
    theme: { bodyStyle: { color: '#1f2937', fontSize: 2, fontWeight: 400, lineHeight: 1.6 } },
    intro: { heading: 'What you will learn', body: 'A quick tour, step by step.' },
    segments: paragraphs.map(({ text, start, end }, index) => ({
      kind: index === 0 ? 'context' : 'step',
      textContent: [
        { text: `${text.split('. ')[0]}`, style: { fontWeight: 'semi-bold' } },
        { text: `\n${text.split('. ').slice(1).join('. ')}`, style: {} },
      ],
      style: index === 2 ? 'bullets' : 'paragraph',
      screenshotUrl: pictureAt((start + end) / 2),
    })),
    outro: { heading: 'Next steps', body: 'Try it with a recording of your own.' },
  };
}

/**
 * Writes signs as numbers, "<" as "&#60;". A single pass keeps the "&" it adds from being escaped
 * again; a missing text gives an empty one.
 */
const escapeHtml = (text = '') => text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`);

export function exportArticle(article: InstructionArticle, format: string): string {
  // The runs of `textContent` win over the plain `text`, which counts when there are no runs.
  const steps = (article.segments ?? []).map(({ text, textContent, screenshotUrl }) => ({
    text: textContent?.map((run) => run.text ?? '').join('') ?? text ?? '',
    picture: screenshotUrl ?? '',
  }));
  if (format === 'md') {
    return [
      `# ${article.title}`,
      ...steps.map((step) => `${step.text}\n\n![](${step.picture})`),
    ].join('\n\n');
  }
  // RTF carries the texts without pictures. A format that is neither this nor "md" gets the HTML
  // below.
  if (format === 'rtf') {
    return `{\\rtf1 {\\b ${article.title}}\\par ${steps.map((step) => step.text).join('\\par ')}}`;
  }
  const body = steps
    .map(({ text, picture }) => `<p>${escapeHtml(text)}</p><img width="640" src="${picture}">`)
    .join('\n');
  // The script must never run, and the link never be followed.
  return `<!doctype html><html><head><title>${escapeHtml(article.title)}</title>
<style>body { font: 16px sans-serif; } img { display: block; }</style>
<script>document.title = 'changed'; location.href = 'https://www.quillary.example/'</script>
</head><body><h1>${escapeHtml(article.title)}</h1>${body}</body></html>`;
}
