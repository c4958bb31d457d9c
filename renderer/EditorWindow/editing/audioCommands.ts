/*
 * Makes the commands for the added sounds. Volume and normalizing apply to whichever sound is
 * selected, while moving and deleting come from the shared region commands. A new sound is put
 * into the list first and selected afterwards, so the selection never names a region that isn't
 * there yet.
 */
import type { TimelineSpan } from '../../mediaTiming/TimelineSpan';
import { clamp } from '../../project/clamp';
import type { AudioRegion } from '../../project/types';
import type { EditorStores } from '../document/editorStores';
import { takeRegionId } from '../document/regionNumbers';
import { createRegionCommands, selectRegion } from './regionCommands';
import { changeRegion, createAudioRegion } from './regionEdits';

export function createAudioCommands({
  timeline,
  ui,
  regionNumbers,
}: Pick<EditorStores, 'timeline' | 'ui' | 'regionNumbers'>) {
  const { setAudioRegions } = timeline.getState();
  const commands = createRegionCommands({ timeline }, 'audio');

  // The selected id is read when the change is made, not when the commands are created.
  const changeSelected = (change: Partial<AudioRegion>) =>
    setAudioRegions((regions) =>
      changeRegion(regions, timeline.getState().selectedAudioId, () => change),
    );

  const handleSelectAudio = (id: string | null) => {
    // Clears the audio selection alone; a selected region of another kind stays selected.
    if (id === null) {
      timeline.setState({ selectedAudioId: null });
      return;
    }
    selectRegion({ timeline, ui }, 'audio', id);
  };

  return {
    handleSelectAudio,
    handleAudioAdded(span: TimelineSpan, audioPath: string, trackIndex = 0) {
      const id = takeRegionId(regionNumbers, 'audio');
      setAudioRegions((regions) => [
        ...regions,
        createAudioRegion(id, span, audioPath, trackIndex),
      ]);
      handleSelectAudio(id);
    },
    handleAudioSpanChange: commands.changeSpan,
    handleAudioVolumeChange(volume: number) {
      // NaN and infinite values are ignored. Others are held between 0 and 1, so 1.5 becomes 1.
      if (Number.isFinite(volume)) changeSelected({ volume: clamp(volume, 0, 1) });
    },
    handleAudioNormalizeChange(normalize: boolean) {
      changeSelected({ normalize });
    },
    handleAudioDelete: commands.remove,
  };
}

export type AudioCommands = ReturnType<typeof createAudioCommands>;
