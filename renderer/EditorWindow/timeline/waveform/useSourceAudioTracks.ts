import { useEffect, useMemo } from 'react';
import { useI18n } from '../../../locales/i18n';
import { getCompanionAudioStartDelaySeconds } from '../../../mediaTiming/mediaTime';
import type { SourceAudioTrackId } from '../../../project/types';
import { sourceAudioTrackKind } from '../../../scene/audio/sourceAudioPaths';
import {
  useEditorStores,
  useEditorUiState,
  useProjectState,
  useTimelineState,
} from '../../document/EditorStoresProvider';
import type { SourceAudioTrackMeta } from '../../document/timelineStore';
import { useEditingController, useSourceAudio } from '../../editor/EditorProvider';
import { useWaveformPeaks } from './useWaveformPeaks';
import type { WaveformPeaks } from './WaveformPeaks';

/** One of the recording's own sounds. */
export interface SourceAudioTrack extends SourceAudioTrackMeta {
  peaks: WaveformPeaks;
  /** By how much it starts after the recording. */
  delayMs: number;
}

type SourceAudioPeaks = Record<SourceAudioTrackId, WaveformPeaks | null>;

/**
 * Beside a microphone file the recording's own track holds the sound of the system; alone it holds
 * everything.
 */
export function arrangeSourceAudio({
  system,
  mic,
  mixed,
}: SourceAudioPeaks): [SourceAudioTrackId, WaveformPeaks][] {
  const separate = [
    ['system', system ?? (mic && mixed)],
    ['mic', mic],
  ] as const;
  const tracks = system || mic ? separate : ([['mixed', mixed]] as const);
  return tracks.flatMap(([id, peaks]) => (peaks ? [[id, peaks]] : []));
}

/** Reads what the recording sounds like and tells the rest of the editor which tracks there are. */
export function useSourceAudioTracks(): { tracks: readonly SourceAudioTrack[]; loading: boolean } {
  const { t } = useI18n();
  const { audio } = useEditingController();
  const { timeline } = useEditorStores();
  const videoPath = useProjectState((state) => state.videoPath);
  const version = useTimelineState((state) => state.sourceAudioFallbackRefreshKey);
  const duration = useEditorUiState((state) => state.duration);
  const paths = useSourceAudio((state) => state.previewSourceAudioFallbackPaths);
  const delays = useSourceAudio((state) => state.sourceAudioFallbackStartDelayMsByPath);
  const pathOf = (id: SourceAudioTrackId) =>
    paths.find((path) => sourceAudioTrackKind(path) === id) ?? null;
  const [systemPath, micPath] = [pathOf('system'), pathOf('mic')];

  const system = useWaveformPeaks(systemPath, version);
  const mic = useWaveformPeaks(micPath, version);
  const mixed = useWaveformPeaks(systemPath ? null : (pathOf('mixed') ?? videoPath), version);

  const tracks = useMemo(() => {
    const labels: Record<SourceAudioTrackId, string> = {
      system: t('settings.audio.systemLabel'),
      mic: t('settings.audio.micLabel'),
      mixed: t('settings.audio.mixedLabel'),
    };
    const sidecars = new Map([
      [system.peaks, systemPath],
      [mic.peaks, micPath],
    ]);
    const delayOf = (peaks: WaveformPeaks) => {
      const path = sidecars.get(peaks);
      if (!path) return 0;
      const seconds = peaks.durationMs / 1000;
      return 1000 * getCompanionAudioStartDelaySeconds(duration, seconds, delays[path]);
    };
    const all = { system: system.peaks, mic: mic.peaks, mixed: mixed.peaks };
    return arrangeSourceAudio(all).map(
      ([id, peaks]): SourceAudioTrack => ({
        id,
        label: labels[id],
        peaks,
        delayMs: delayOf(peaks),
      }),
    );
  }, [t, system.peaks, mic.peaks, mixed.peaks, systemPath, micPath, duration, delays]);

  useEffect(() => {
    audio.onSourceAudioTracksMetaChange(tracks.map(({ id, label }) => ({ id, label })));
    timeline.getState().setHasClipSourceAudio(tracks.length > 0);
  }, [tracks, audio, timeline]);
  return { tracks, loading: system.loading || mic.loading || mixed.loading };
}
