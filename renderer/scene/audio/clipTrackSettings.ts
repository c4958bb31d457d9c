import type { SourceAudioTrackSettings } from '../../project/types';

/** The levels of an edit's clips, and those of clips without their own. */
interface ClipTrackLevels {
  sourceAudioTrackSettingsByClip: Readonly<Record<string, SourceAudioTrackSettings>>;
  defaultSourceAudioTrackSettings: SourceAudioTrackSettings;
}

/**
 * Keeps the combined levels, since a new object at every reading would redraw the components that
 * show them.
 */
const overlaid = new WeakMap<
  SourceAudioTrackSettings,
  { defaults: SourceAudioTrackSettings; settings: SourceAudioTrackSettings }
>();

/** The levels of a clip: its own over the default ones. */
export function getClipTrackSettings(
  { sourceAudioTrackSettingsByClip, defaultSourceAudioTrackSettings: defaults }: ClipTrackLevels,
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
