/*
 * Turns an unknown value into a typed feed. normalizeAnnouncementFeed passes each entry of the
 * list to sanitizeAnnouncement, which builds a new object with small readers for the kinds of
 * fields. A reader answers undefined for what it doesn't accept, and withoutGaps then removes the
 * key, so a bad optional field costs only itself. A missing id, title or body costs the whole
 * entry.
 */
import { clamp } from '../../project/clamp';
import { isFiniteNumber, isRecord } from '../../project/readValue';
import { isOpenableSection } from '../document/connectEditorUi';
import type {
  Announcement,
  AnnouncementAction,
  AnnouncementControls,
  AnnouncementFeed,
  AnnouncementMediaSource,
} from './announcement';

// The feed comes from outside: each field is taken only in the form that is expected, and every other
// one is left where it is.

const MAX_ANNOUNCEMENTS = 50;

/** Text is never shortened: half a sentence says something else. */
function readBoundedText(value: unknown, maxLength: number): string | undefined {
  // The length is measured after trimming, and blank text counts as missing.
  const text = typeof value === 'string' ? value.trim() : '';
  return text !== '' && text.length <= maxLength ? text : undefined;
}

function readDateText(value: unknown): string | undefined {
  const text = readBoundedText(value, 64);
  // Keeps the text and not the parsed time, so whoever compares dates has to parse it again.
  return text && !Number.isNaN(Date.parse(text)) ? text : undefined;
}

function readIntegerInRange(value: unknown, min: number, max: number): number | undefined {
  // Rounds before the range is checked, so a value just below min can still pass. Anything that
  // isn't a finite number becomes NaN, which fails both comparisons.
  const rounded = isFiniteNumber(value) ? Math.round(value) : Number.NaN;
  return rounded >= min && rounded <= max ? rounded : undefined;
}

/** A secure address, or one of the program's own files. */
export function readSafeUrl(value: unknown, allowRootRelative: boolean): string | undefined {
  const text = readBoundedText(value, 2048);
  if (!text) return undefined;
  // A browser takes a backslash for a slash, and "//" for the start of another host.
  if (allowRootRelative && /^\/(?![/\\])/.test(text)) return text;
  // The constructor throws on text it can't parse, hence the check first. Without a base only
  // absolute addresses parse, so a path that wasn't allowed above ends as null.
  const url = URL.canParse(text) ? new URL(text) : null;
  return url?.protocol === 'https:' && !url.username && !url.password ? text : undefined;
}

export function readAspectRatioText(value: unknown): string | undefined {
  // Without a match both parts are undefined, the ratio is NaN and the result undefined. A height
  // of 0 gives Infinity or NaN and is refused too.
  const [, width, height] = readBoundedText(value, 16)?.match(/^(\d{1,3}):(\d{1,3})$/) ?? [];
  const ratio = Number(width) / Number(height);
  // Number drops leading zeros: "016:009" has a ratio of about 1.78 and comes out as "16:9".
  return ratio >= 0.4 && ratio <= 3 ? `${Number(width)}:${Number(height)}` : undefined;
}

/**
 * Returns the entry of the allowed list and not the value, which gives the result its literal type
 * without a cast.
 */
const isOneOf = <const Value extends string>(value: unknown, allowed: readonly Value[]) =>
  allowed.find((each) => each === value);

function readControls(value: unknown): AnnouncementControls | undefined {
  if (!isRecord(value)) return undefined;
  const names = ['close', 'dismiss', 'action', 'navigation', 'indicators'] as const;
  // Text such as "no" isn't a switch and is left out. When none remains the answer is undefined,
  // so the announcement gets no controls field at all.
  const switches = names.filter((name) => typeof value[name] === 'boolean');
  return switches.length > 0
    ? Object.fromEntries(switches.map((name) => [name, value[name]]))
    : undefined;
}

function readMedia(value: unknown): AnnouncementMediaSource | undefined {
  if (!isRecord(value)) return undefined;
  const type = isOneOf(value.type, ['image', 'video']);
  const url = readSafeUrl(value.url, true);
  if (!type || !url) return undefined;
  return withoutGaps({
    type,
    url,
    alt: readBoundedText(value.alt, 300),
    posterUrl: type === 'video' ? readSafeUrl(value.posterUrl, true) : undefined,
  });
}

function readAction(value: unknown): AnnouncementAction | undefined {
  if (!isRecord(value)) return undefined;
  const label = readBoundedText(value.label, 80);
  // An announcement's button leads to one place. With both an address and a panel, the feed is
  // wrong.
  if (!label || (value.url !== undefined && value.section !== undefined)) return undefined;
  // A panel that can't be opened falls through to the address, which is undefined in that case, so
  // the action is refused.
  if (isOpenableSection(value.section)) return { label, section: value.section };
  // The address goes to the user's browser, so a path to one of the program's own files isn't
  // accepted here.
  const url = readSafeUrl(value.url, false);
  return url ? { label, url } : undefined;
}

/**
 * The type that belongs to withoutGaps: a field that may be undefined becomes optional and loses
 * undefined from its type, the others stay required.
 */
type WithoutGaps<Fields> = {
  [Name in keyof Fields as undefined extends Fields[Name] ? never : Name]: Fields[Name];
} & {
  [Name in keyof Fields as undefined extends Fields[Name] ? Name : never]?: Exclude<
    Fields[Name],
    undefined
  >;
};

/** Leaves out the fields that have no value. */
function withoutGaps<Fields extends object>(fields: Fields): WithoutGaps<Fields> {
  // Only undefined is taken out; a priority of 0 or a switch set to false stays.
  const filled = Object.entries(fields).filter(([, value]) => value !== undefined);
  return Object.fromEntries(filled) as WithoutGaps<Fields>;
}

/** Null when it lacks what every announcement needs. */
export function sanitizeAnnouncement(value: unknown): Announcement | null {
  if (!isRecord(value)) return null;
  const id = readBoundedText(value.id, 100);
  const title = readBoundedText(value.title, 160);
  const body = readBoundedText(value.body, 2000);
  if (!id || !title || !body) return null;
  const presentation = isOneOf(value.presentation, ['notification', 'banner', 'export']);
  // An unknown presentation also reads as undefined, so such an announcement becomes a dialog.
  // Only dialogs keep their media and media mode.
  const isDialog = presentation === undefined;
  // Audience and priority get a value in any case: everything but "editor" becomes "all", and a
  // priority that isn't a finite number becomes 0. A priority out of range is moved to the limit,
  // while the other numbers are left out.
  return withoutGaps({
    id,
    title,
    body,
    presentation,
    audience: value.audience === 'editor' ? ('editor' as const) : ('all' as const),
    priority: isFiniteNumber(value.priority) ? clamp(value.priority, -100, 100) : 0,
    mediaMode: isDialog ? isOneOf(value.mediaMode, ['cover', 'banner']) : undefined,
    displayDurationSeconds: readIntegerInRange(value.displayDurationSeconds, 3, 300),
    maxImpressions: readIntegerInRange(value.maxImpressions, 1, 100),
    controls: readControls(value.controls),
    media: isDialog ? readMedia(value.media) : undefined,
    action: readAction(value.action),
    startsAt: readDateText(value.startsAt),
    endsAt: readDateText(value.endsAt),
    minVersion: readBoundedText(value.minVersion, 64),
    maxVersion: readBoundedText(value.maxVersion, 64),
  });
}

/**
 * Null, as after a failed loading, gives an empty feed instead of an error.
 */
export function normalizeAnnouncementFeed(raw: unknown): AnnouncementFeed {
  if (!isRecord(raw) || !Array.isArray(raw.announcements)) {
    return { settings: {}, announcements: [] };
  }
  const settings = isRecord(raw.settings) ? raw.settings : {};
  // The list is cut before its entries are checked, so refused ones among the first 50 use up
  // places that later entries don't fill.
  return {
    settings: withoutGaps({ aspectRatio: readAspectRatioText(settings.aspectRatio) }),
    announcements: raw.announcements
      .slice(0, MAX_ANNOUNCEMENTS)
      .map(sanitizeAnnouncement)
      .filter((announcement) => announcement !== null),
  };
}
