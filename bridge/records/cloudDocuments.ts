/**
 * The cloud service's own documents. They go back to it whole, so that what isn't named here is
 * kept as it came.
 */

export interface NarrationParagraph {
  /** Seconds. */
  start: number;
  end: number;
  text: string;
}

export interface InstructionsNarration {
  /** "video" for the narration of the whole video. */
  clipName?: string;
  clipId?: number;
  clipStart?: number;
  clipEnd?: number;
  voiceId?: string | null;
  scriptStatus?: string;
  generatedAudioUrl?: string | null;
  audioVersion?: number;
  narrations?: NarrationParagraph[];
  [field: string]: unknown;
}

/** The script of a video. */
export interface InstructionsDocument {
  language?: string;
  narrations?: InstructionsNarration[];
  timeline?: { videoDuration?: number; [field: string]: unknown };
  [field: string]: unknown;
}

/** The narration of the whole video. */
export function videoNarration(
  document: InstructionsDocument | null,
): InstructionsNarration | null {
  const narrations = Array.isArray(document?.narrations) ? document.narrations : [];
  return narrations.find(({ clipName }) => clipName === 'video') ?? narrations[0] ?? null;
}

/** Whether there is a voiceover of the script as it stands. */
export function isSpoken(document: InstructionsDocument | null): boolean {
  const { scriptStatus, generatedAudioUrl } = videoNarration(document) ?? {};
  return scriptStatus === 'speech-generated' && Boolean(generatedAudioUrl);
}

/** Tells one voiceover of a script from the next. */
export function voiceoverVersion(document: InstructionsDocument | null): string {
  const { audioVersion, generatedAudioUrl } = videoNarration(document) ?? {};
  return `${audioVersion ?? ''} ${generatedAudioUrl ?? ''}`;
}

export interface SpeechOptions {
  clipName?: string;
  clipId?: number;
  /** The voiceover that the user has already, by its version: he wants another one. */
  placed?: string;
}

export interface ArticleTextStyle {
  fontFamily?: string;
  color?: string;
  /** Hundredths of the window's height. */
  fontSize?: number;
  fontWeight?: number | string;
  fontStyle?: string;
  textDecoration?: string;
  textAlign?: string;
  lineHeight?: number | string;
  /** Hundredths of an em. */
  letterSpacing?: number;
  /** Opacities are percentages. */
  shadow?: {
    enabled?: boolean;
    offsetX?: number;
    offsetY?: number;
    blur?: number;
    color?: string;
    opacity?: number;
  };
  outline?: { enabled?: boolean; width?: number; color?: string };
  background?: {
    enabled?: boolean;
    color?: string;
    opacity?: number;
    padding?: number;
    borderRadius?: number;
  };
  [field: string]: unknown;
}

export interface ArticleTextRun {
  text?: string;
  style?: ArticleTextStyle;
  [field: string]: unknown;
}

export interface ArticleSegment {
  kind?: string;
  text?: string;
  textContent?: ArticleTextRun[];
  textStyle?: ArticleTextStyle;
  style?: string;
  screenshotUrl?: string;
  screenshotWidth?: number;
  screenshotHeight?: number;
  [field: string]: unknown;
}

export interface ArticleSection {
  heading?: string;
  body?: string;
  [field: string]: unknown;
}

/** A step-by-step article made from a video. */
export interface InstructionArticle {
  title?: string;
  sourceMeta?: { url?: string; [field: string]: unknown };
  theme?: { bodyStyle?: ArticleTextStyle; [field: string]: unknown };
  intro?: ArticleSection;
  segments?: ArticleSegment[];
  outro?: ArticleSection;
  [field: string]: unknown;
}

export interface ArticleChatReply {
  reply: string;
  article: InstructionArticle;
}

export const ARTICLE_EXPORT_FORMATS = ['md', 'html', 'rtf'] as const;
export type ArticleExportFormat = (typeof ARTICLE_EXPORT_FORMATS)[number];
export const ARTICLE_DOWNLOAD_FORMATS = ['pdf', ...ARTICLE_EXPORT_FORMATS] as const;
export type ArticleDownloadFormat = (typeof ARTICLE_DOWNLOAD_FORMATS)[number];
