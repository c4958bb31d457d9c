/*
 * Writes the volume and normalize flag of one sound track into the settings kept per clip. It
 * reads the settings that apply to the selected clip, merges the change and stores the whole set
 * under that clip's id.
 */
import type { StoreApi } from 'zustand/vanilla';
import { clamp } from '../../project/clamp';
import type { SourceAudioTrackId, SourceTrackLevel } from '../../project/types';
import { getClipTrackSettings } from '../../scene/audio/clipTrackSettings';
import type { TimelineState } from '../document/timelineStore';

/** Changes one track of the selected clip, which then has levels of its own. */
export function changeSelectedClipLevel(
  timeline: StoreApi<TimelineState>,
  trackId: SourceAudioTrackId,
  change: Partial<SourceTrackLevel>,
): void {
  const state = timeline.getState();
  const clipId = state.selectedClipId;
  if (clipId === null) return;
  const settings = getClipTrackSettings(state, clipId);
  const level = settings[trackId] ?? { volume: 1, normalize: false };
  // A volume of 1.7 is stored as 1 and -0.2 as 0, while NaN or a missing one keeps the present
  // volume.
  const volume =
    change.volume !== undefined && Number.isFinite(change.volume)
      ? clamp(change.volume, 0, 1)
      : level.volume;
  const normalize = change.normalize ?? level.normalize;
  // Without a difference nothing is written, so the clip gets no entry by a change that changes
  // nothing.
  if (volume === level.volume && normalize === level.normalize) return;
  state.setSourceAudioTrackSettingsByClip((byClip) => ({
    ...byClip,
    [clipId]: { ...settings, [trackId]: { volume, normalize } },
  }));
}
