import type { CaptionSidecarCue, CaptionSidecarPayload } from '../../bridge/records/nativeExport';
import { writeInPlace } from '../ground/replaceFile';

/** Both formats end a cue at an empty line, so its text can't hold one. */
function normalizeText(text: string): string {
  return text
    .split(/\r\n?|\n/)
    .filter((line) => line.trim() !== '')
    .join('\n')
    .trim();
}

function readCue(value: unknown): CaptionSidecarCue[] {
  const { startMs, endMs, text } = (value ?? {}) as Partial<CaptionSidecarCue>;
  if (!Number.isFinite(startMs) || !Number.isFinite(endMs) || typeof text !== 'string') return [];
  const normalized = normalizeText(text);
  return endMs! > startMs! && normalized !== ''
    ? [{ startMs: startMs!, endMs: endMs!, text: normalized }]
    : [];
}

type FileKind = 'srt' | 'vtt';
const fileKinds: Record<CaptionSidecarPayload['format'], FileKind[]> = {
  srt: ['srt'],
  vtt: ['vtt'],
  both: ['srt', 'vtt'],
};

/** What a page asks for, when there is anything to write. */
export function normalizeCaptionSidecar(value: unknown): CaptionSidecarPayload | null {
  const { format, cues } = (value ?? {}) as Partial<CaptionSidecarPayload>;
  if (!format || !Object.hasOwn(fileKinds, format) || !Array.isArray(cues)) return null;
  const usable = cues.flatMap(readCue);
  return usable.length > 0 ? { format, cues: usable } : null;
}

function formatTimestamp(ms: number, separator: ',' | '.'): string {
  const time = Math.max(0, Math.round(ms));
  const pad = (value: number, digits = 2) => String(Math.floor(value)).padStart(digits, '0');
  const clock = [time / 3_600_000, (time / 60_000) % 60, (time / 1000) % 60];
  return `${clock.map((part) => pad(part)).join(':')}${separator}${pad(time % 1000, 3)}`;
}

function formatSpan(
  { startMs, endMs }: Omit<CaptionSidecarCue, 'text'>,
  separator: ',' | '.',
): string {
  return `${formatTimestamp(startMs, separator)} --> ${formatTimestamp(endMs, separator)}`;
}

/**
 * Players take "<b>" for bold letters and hide "<OK>", and some break the line at "C:\New". This character
 * can't be seen and prevents it.
 */
const WORD_JOINER = '\u2060';
const escapeBackslashes = (text: string) => text.replaceAll('\\', `\\${WORD_JOINER}`);

/** Some players hide "{name}", whatever else stands in it, so it gets braces that only look the same. */
const escapeSrt = (text: string) =>
  escapeBackslashes(text)
    .replaceAll('<', `<${WORD_JOINER}`)
    .replaceAll('{', '\u2774')
    .replaceAll('}', '\u2775');

function buildSrtText(cues: readonly CaptionSidecarCue[]): string {
  return cues
    .map((cue, index) => `${index + 1}\n${formatSpan(cue, ',')}\n${escapeSrt(cue.text)}`)
    .join('\n\n');
}

const escapeVtt = (text: string) =>
  escapeBackslashes(text).replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

function buildVttText(cues: readonly CaptionSidecarCue[]): string {
  return ['WEBVTT', ...cues.map((cue) => `${formatSpan(cue, '.')}\n${escapeVtt(cue.text)}`)].join(
    '\n\n',
  );
}

const builders: Record<FileKind, (cues: readonly CaptionSidecarCue[]) => string> = {
  srt: buildSrtText,
  vtt: buildVttText,
};

/** Writes the caption files of a name without an extension; answers whether that went well. */
export async function writeCaptionSidecars(
  base: string,
  { format, cues }: CaptionSidecarPayload,
): Promise<boolean> {
  try {
    for (const kind of fileKinds[format]) {
      await writeInPlace(`${base}.${kind}`, builders[kind](cues));
    }
    return true;
  } catch (error) {
    console.error('[export] Failed to write caption sidecars:', { base, error });
    return false;
  }
}
