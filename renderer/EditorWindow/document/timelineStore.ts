import type { StoreApi } from 'zustand/vanilla';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { type EditorRegions, TIMELINE_FIELDS } from '../../project/editFields';
import { DEFAULT_EDITOR_STATE } from '../../project/normalizeEditorState';
import { pickFields } from '../../project/pickFields';
import { type KindList, type KindSelection, REGION_KINDS } from '../../project/regionKinds';
import type {
  AutoCaptionSettings,
  SourceAudioTrackId,
  SourceAudioTrackSettings,
} from '../../project/types';
import { createValueStore, type ValueState } from './valueStore';

/** One of the recording's own sounds, as the timeline shows it. */
export interface SourceAudioTrackMeta {
  id: SourceAudioTrackId;
  label: string;
}

/** Of each kind, the name of the selected region. */
type Selections = Record<KindSelection, string | null>;

/** The regions, captions and selections of the edit. */
export interface TimelineValues extends EditorRegions, Selections {
  cursorTelemetry: readonly CursorTelemetrySample[];
  /** The recording whose samples `cursorTelemetry` holds. */
  cursorTelemetrySourcePath: string | null;
  sourceAudioTrackSettingsByClip: Record<string, SourceAudioTrackSettings>;
  defaultSourceAudioTrackSettings: SourceAudioTrackSettings;
  /** Raised to look up the recording's separate sound files again. */
  sourceAudioFallbackRefreshKey: number;
  /** Reported by the timeline, as the next one. */
  hasClipSourceAudio: boolean;
  sourceAudioTrackMeta: readonly SourceAudioTrackMeta[];
  autoCaptionSettings: AutoCaptionSettings;
}

/**
 * Deselects everything. Spread it before a new selection, so that only one region is selected at a
 * time.
 */
export const NO_SELECTION = Object.fromEntries(
  Object.values(REGION_KINDS).map(({ selection }) => [selection, null]),
) as Record<KindSelection, null>;

/** Deselects what doesn't exist any more: nothing of it when all of it does. */
export function dropLost(
  timeline: Pick<TimelineValues, KindList | KindSelection>,
  kinds: readonly { list: KindList; selection: KindSelection }[] = Object.values(REGION_KINDS),
): Partial<typeof NO_SELECTION> {
  const lost = kinds.filter(({ list, selection }) => {
    const selected = timeline[selection];
    return selected !== null && !timeline[list].some(({ id }) => id === selected);
  });
  return Object.fromEntries(lost.map(({ selection }) => [selection, null]));
}

/** A timeline without any region or caption. */
export const EMPTY_TIMELINE = {
  ...pickFields(DEFAULT_EDITOR_STATE, TIMELINE_FIELDS),
  hasClipSourceAudio: false,
  ...NO_SELECTION,
} satisfies Partial<TimelineValues>;

export type TimelineState = ValueState<TimelineValues>;

export function createTimelineStore(): StoreApi<TimelineState> {
  return createValueStore<TimelineValues>({
    ...EMPTY_TIMELINE,
    cursorTelemetry: [],
    cursorTelemetrySourcePath: null,
    sourceAudioFallbackRefreshKey: 0,
    sourceAudioTrackMeta: [],
  });
}
