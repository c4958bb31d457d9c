import type { StoreApi } from 'zustand/vanilla';
import { clamp } from '../../project/clamp';
import type {
  SourceAudioTrackId,
  SourceAudioTrackSettings,
  SourceTrackLevel,
} from '../../project/types';
import type { TimelineState } from '../document/timelineStore';

/** Overlaying two maps would make a new one at every reading. */
const overlaid = new WeakMap<
  SourceAudioTrackSettings,
  { defaults: SourceAudioTrackSettings; settings: SourceAudioTrackSettings }
>();

/** The levels of a clip: its own over the default ones. */
export function getClipTrackSettings(
  {
    sourceAudioTrackSettingsByClip,
    defaultSourceAudioTrackSettings: defaults,
  }: Pick<TimelineState, 'sourceAudioTrackSettingsByClip' | 'defaultSourceAudioTrackSettings'>,
  clipId: string | null,
): SourceAudioTrackSettings {
  const own = clipId === null ? undefined : sourceAudioTrackSettingsByClip[clipId];
  if (!own) return defaults;
  const known = overlaid.get(own);
  if (known?.defaults === defaults) return known.settings;
  const settings = { ...defaults, ...own };
  overlaid.set(own, { defaults, settings });
  return settings;
}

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
  const volume =
    change.volume !== undefined && Number.isFinite(change.volume)
      ? clamp(change.volume, 0, 1)
      : level.volume;
  const normalize = change.normalize ?? level.normalize;
  if (volume === level.volume && normalize === level.normalize) return;
  state.setSourceAudioTrackSettingsByClip((byClip) => ({
    ...byClip,
    [clipId]: { ...settings, [trackId]: { volume, normalize } },
  }));
}
