import type {
  InstructionArticle,
  InstructionsDocument,
} from '../../../bridge/records/cloudDocuments';
import { isStructured } from '../errors';
import { unreadableReply } from '../exchange';

/**
 * The service's documents as pages can rely on them. What has the wrong type is left out; what nobody
 * here reads stays as it came, since the documents go back to the service whole.
 */

/** Answers undefined for what is of no use. */
type Reader = (value: unknown) => unknown;

const text: Reader = (value) => (typeof value === 'string' ? value : undefined);
const textOrNull: Reader = (value) => (value === null ? null : text(value));

const list =
  (readItem: Reader): Reader =>
  (value) =>
    Array.isArray(value) ? value.map(readItem).filter((item) => item !== undefined) : undefined;

const record =
  (fields: Record<string, Reader> = {}): Reader =>
  (value) => {
    if (!isStructured(value) || Array.isArray(value)) return undefined;
    const read = Object.entries(value).map(([name, content]) => {
      const readField = Object.hasOwn(fields, name) ? fields[name] : undefined;
      return [name, readField ? readField(content) : content] as const;
    });
    return Object.fromEntries(read.filter(([, content]) => content !== undefined));
  };

const narration = record({
  voiceId: textOrNull,
  scriptStatus: text,
  generatedAudioUrl: textOrNull,
  narrations: list(record({ text })),
});
const script = record({ narrations: list(narration), timeline: record() });

const colored = record({ color: text });
const look = record({
  fontFamily: text,
  color: text,
  shadow: colored,
  outline: colored,
  background: colored,
});
const section = record({ heading: text, body: text });
const step = record({
  text,
  textContent: list(record({ text, style: look })),
  textStyle: look,
  screenshotUrl: text,
});
const article = record({
  title: text,
  sourceMeta: record({ url: text }),
  theme: record({ bodyStyle: look }),
  intro: section,
  outro: section,
  segments: list(step),
});

const shownFields = new Set(['title', 'heading', 'body', 'text', 'style', 'color']);

/** What can be seen in a document: tells one version from the next, in whatever order fields are sent. */
export function wordsOf(document: unknown): string[] {
  if (!isStructured(document)) return [];
  const names = Object.keys(document).sort();
  return names.flatMap((name) => {
    const content = document[name];
    return typeof content === 'string' && shownFields.has(name) ? [content] : wordsOf(content);
  });
}

function readDocument<Document>(read: Reader, reply: unknown): Document {
  const document = read(reply);
  if (!document) throw unreadableReply();
  return document as Document;
}

export const readScript = (reply: unknown) => readDocument<InstructionsDocument>(script, reply);
export const readArticle = (reply: unknown) => readDocument<InstructionArticle>(article, reply);
