import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { clamp } from '../../project/clamp';
import type { AudioRegion } from '../../project/types';
import type { EditorStores } from '../document/editorStores';
import { NO_SELECTION } from '../document/timelineStore';
import { changeRegion, changeSpanAndTrack, createAudioRegion, removeRegion } from './regionEdits';

export function createAudioCommands({
  timeline,
  ui,
  regionNumbers,
}: Pick<EditorStores, 'timeline' | 'ui' | 'regionNumbers'>) {
  const { setAudioRegions } = timeline.getState();

  const changeSelected = (change: Partial<AudioRegion>) =>
    setAudioRegions((regions) =>
      changeRegion(regions, timeline.getState().selectedAudioId, () => change),
    );

  const handleSelectAudio = (id: string | null) => {
    if (id === null) {
      timeline.setState({ selectedAudioId: null });
      return;
    }
    timeline.setState({ ...NO_SELECTION, selectedAudioId: id });
    ui.getState().setActiveEffectSection('audio');
  };

  return {
    handleSelectAudio,
    handleAudioAdded(span: TimelineSpan, audioPath: string, trackIndex = 0) {
      const id = `audio-${regionNumbers.nextAudioIdRef.current++}`;
      setAudioRegions((regions) => [
        ...regions,
        createAudioRegion(id, span, audioPath, trackIndex),
      ]);
      handleSelectAudio(id);
    },
    handleAudioSpanChange(id: string, span: TimelineSpan, trackIndex?: number) {
      setAudioRegions((regions) => changeSpanAndTrack(regions, id, span, trackIndex));
    },
    handleAudioVolumeChange(volume: number) {
      if (Number.isFinite(volume)) changeSelected({ volume: clamp(volume, 0, 1) });
    },
    handleAudioNormalizeChange(normalize: boolean) {
      changeSelected({ normalize });
    },
    handleAudioDelete(id: string) {
      timeline.setState(({ audioRegions, selectedAudioId }) => ({
        audioRegions: removeRegion(audioRegions, id),
        selectedAudioId: selectedAudioId === id ? null : selectedAudioId,
      }));
    },
  };
}

export type AudioCommands = ReturnType<typeof createAudioCommands>;
