import type { StoreApi } from 'zustand/vanilla';
import type { CursorTelemetrySample } from '../../../bridge/records/recording';
import { DEFAULT_AUTO_CAPTION_SETTINGS } from '../../project/captionDefaults';
import type { EditorRegions } from '../../project/editFields';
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

/** The regions, captions and selections of the edit. */
export interface TimelineValues extends EditorRegions {
  cursorTelemetry: readonly CursorTelemetrySample[];
  /** The recording whose samples `cursorTelemetry` holds. */
  cursorTelemetrySourcePath: string | null;
  selectedZoomId: string | null;
  selectedClipId: string | null;
  selectedAnnotationId: string | null;
  selectedAudioId: string | null;
  selectedCaptionId: string | null;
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
export const NO_SELECTION = {
  selectedZoomId: null,
  selectedClipId: null,
  selectedAnnotationId: null,
  selectedAudioId: null,
  selectedCaptionId: null,
} satisfies Partial<TimelineValues>;

/** A timeline without any region or caption. */
export const EMPTY_TIMELINE = {
  zoomRegions: [],
  trimRegions: [],
  clipRegions: [],
  speedRegions: [],
  annotationRegions: [],
  audioRegions: [],
  cutOffRegions: { zoomRegions: [], annotationRegions: [], audioRegions: [] },
  autoCaptions: [],
  sourceAudioTrackSettingsByClip: {},
  defaultSourceAudioTrackSettings: {},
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
    autoCaptionSettings: DEFAULT_AUTO_CAPTION_SETTINGS,
  });
}
