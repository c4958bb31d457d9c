/*
 * Shows the preview volume as a slider with a mute button. The visible bar, mark and percentage
 * are only drawn; a transparent range input over them takes the pointer and the keys. Both
 * controls write to the UI store, from which the drawn parts get their value.
 */
import { SpeakerHighIcon, SpeakerLowIcon, SpeakerXIcon } from '@phosphor-icons/react';
import { useI18n } from '../../locales/i18n';
import { IconButton } from '../../ui/IconButton';
import { useEditorStores, useEditorUiState } from '../document/EditorStoresProvider';

/**
 * The slider moves in steps of 0.01, so of its values only 0 counts as silent.
 */
const SILENT = 0.001;

export function VolumeControl() {
  const { t } = useI18n();
  const { setPreviewVolume } = useEditorStores().ui.getState();
  const volume = useEditorUiState((state) => state.previewVolume);
  // The button keeps no earlier volume: from 0.3 it goes to 0, and from there to 1.
  const isMuted = volume <= SILENT;
  const Speaker = isMuted ? SpeakerXIcon : volume < 0.5 ? SpeakerLowIcon : SpeakerHighIcon;
  // At 0.5 the bar is half the track less 6px. Near 0 that would be negative, so `max()` keeps a
  // stub of 1.2rem, except when muted.
  return (
    <div className="flex items-center gap-1">
      <IconButton
        label={t('editor.playback.muteUnmute')}
        icon={<Speaker size={18} />}
        onClick={() => setPreviewVolume(isMuted ? 1 : 0)}
      />
      <div className="relative h-7 w-24 overflow-hidden rounded-full bg-control has-focus-visible:outline-2 has-focus-visible:outline-focus">
        <div
          className="absolute inset-y-0 left-0 bg-ink/20"
          style={{ width: isMuted ? 0 : `max(${volume * 100}% - 6px, 1.2rem)` }}
        />
        {/* This mark makes the control look like a slider, also at full volume. */}
        <span
          className="absolute inset-y-1.5 w-0.5 rounded-full bg-ink"
          style={{ left: `max(6px, calc(${volume * 100}% - 8px))` }}
        />
        <span className="absolute inset-0 grid place-items-center text-xs font-medium text-ink tabular-nums">
          {Math.round(volume * 100)}%
        </span>
        <input
          type="range"
          aria-label={t('editor.playback.volume')}
          min={0}
          max={1}
          step={0.01}
          value={volume}
          aria-valuetext={`${Math.round(volume * 100)}%`}
          onChange={(event) => setPreviewVolume(event.target.valueAsNumber)}
          className="absolute inset-0 size-full opacity-0"
        />
      </div>
    </div>
  );
}
