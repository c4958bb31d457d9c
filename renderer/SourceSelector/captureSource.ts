/*
 * Turns a capture source from the bridge into the record that the picker lists. The kind is
 * settled first, because only a window's name is split into application and title. Optional fields
 * then get null or a text, except appName, which is left out when it is empty.
 */
import type { CaptureSource } from '../../bridge/records/recording';

/** A screen or window as the picker lists it. */
export interface PickerSource {
  id: string;
  /** The text to show. */
  name: string;
  thumbnail: string | null;
  display_id: string;
  appIcon: string | null;
  sourceType: 'screen' | 'window';
  appName?: string;
  windowTitle: string;
}

type SourceKind = Pick<CaptureSource, 'id' | 'sourceType'>;

export const isScreenSource = ({ id, sourceType }: SourceKind) =>
  sourceType === 'screen' || id.startsWith('screen:');

export const isWindowSource = ({ id, sourceType }: SourceKind) =>
  sourceType === 'window' || id.startsWith('window:');

const separator = ' — ';

/** macOS names a window "Application — Title"; the list shows them apart. */
function splitWindowName(source: CaptureSource): { name: string; appName?: string } {
  const { appName, windowTitle, name } = source;
  if (windowTitle) return { name: windowTitle, appName };
  // Splits at the first separator, so a title may contain more of them: "Notes — Plan — May" gives
  // "Notes" and "Plan — May". If nothing follows the separator, the whole name stays, so that the
  // entry isn't blank.
  const end = name.indexOf(separator);
  if (appName || end < 0) return { name, appName };
  return {
    appName: name.slice(0, end).trim(),
    name: name.slice(end + separator.length).trim() || name,
  };
}

export function normalizeCaptureSource(source: CaptureSource): PickerSource {
  // A source without a kind counts as a screen unless its id starts with "window:".
  const sourceType = source.sourceType ?? (isWindowSource(source) ? 'window' : 'screen');
  const { name, appName } =
    sourceType === 'window'
      ? splitWindowName(source)
      : { name: source.name, appName: source.appName };
  return {
    id: source.id,
    name,
    thumbnail: source.thumbnail ?? null,
    display_id: source.display_id ?? '',
    appIcon: source.appIcon ?? null,
    sourceType,
    ...(appName && { appName }),
    windowTitle: source.windowTitle ?? name,
  };
}
