import { EDIT_FIELDS, type EditField, type EditValues } from './editFields';
import { isFiniteNumber, readRecord } from './readValue';

/** A complete editor state: every field is present and valid. */
export interface EditorState extends EditValues {
  /** The automatic full-length clip, while it exists. */
  autoFullTrackClipId: string | null;
  autoFullTrackClipEndMs: number | null;
}

/**
 * Turns any value into a complete, valid editor state. Every stored state passes through here, from
 * whichever version of the program it comes; nothing makes it fail.
 */
export function normalizeEditorState(value: unknown): EditorState {
  const stored = readRecord(value);
  const values = Object.entries(EDIT_FIELDS).map(([field, { read }]) => [
    field,
    read(stored[field], stored),
  ]);
  return {
    ...(Object.fromEntries(values) as Pick<EditValues, EditField>),
    autoFullTrackClipId:
      typeof stored.autoFullTrackClipId === 'string' ? stored.autoFullTrackClipId : null,
    autoFullTrackClipEndMs: isFiniteNumber(stored.autoFullTrackClipEndMs)
      ? Math.round(stored.autoFullTrackClipEndMs)
      : null,
  };
}

/** What a new document starts from. */
export const DEFAULT_EDITOR_STATE: Readonly<EditorState> = normalizeEditorState({});
