/*
 * Shows the settings of the clip that is selected in the timeline: its speed, whether it is muted,
 * and the level of the recording's own sounds. Values are read from the timeline store and the
 * source audio state, and changes go back through the editing controller, so no component here
 * keeps a copy of its own. Without a selected clip the section still renders, with defaults in
 * place of the clip's values and without the track controls.
 */
import { useI18n } from '../../locales/i18n';
import { sayTimes } from '../../locales/say';
import { SwitchField } from '../../ui/Switch';
import { useTimelineState } from '../document/EditorStoresProvider';
import type { SourceAudioTrackMeta } from '../document/timelineStore';
import { useEditingController, useSourceAudio } from '../editor/EditorProvider';
import { ChoiceButtons } from './ChoiceButtons';
import { SettingsBlock, SettingsSection } from './SettingsSection';
import { NormalizeSwitch, VolumeSlider } from './SoundLevel';

const SPEEDS = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2, 2.5, 3, 4, 5, 8, 10, 15, 20, 30];

/**
 * An undefined speed means that no clip is selected, which is kept apart from a clip at speed 1.
 * Options carry the speed as text, so 0.25 travels as '0.25' and Number turns it back for the
 * command.
 */
function SpeedChoice({ speed }: { speed: number | undefined }) {
  const { t } = useI18n();
  const { handleClipSpeedChange } = useEditingController().clipCommands;
  const title = t('settings.speed.label');
  return (
    <SettingsBlock title={title}>
      <ChoiceButtons
        label={title}
        value={speed === undefined ? '' : String(speed)}
        onChange={(next) => handleClipSpeedChange(Number(next))}
        options={SPEEDS.map((each) => ({ value: String(each), label: sayTimes(each) }))}
        className="grid-cols-4"
      />
    </SettingsBlock>
  );
}

/** How loud one of the recording's own sounds is in the selected clip. */
function SourceAudioTrackControls({ track }: { track: SourceAudioTrackMeta }) {
  const { audio } = useEditingController();
  // A track may have no settings under its id yet, hence the optional reads of level below.
  const level = useSourceAudio((state) => state.selectedClipSourceAudioTrackSettings[track.id]);
  const setVolume = (volume: number) =>
    audio.onSelectedClipSourceAudioTrackVolumeChange(track.id, volume);
  const setNormalize = (normalize: boolean) =>
    audio.onSelectedClipSourceAudioTrackNormalizeChange(track.id, normalize);
  // Goes through the same two handlers as the controls, so a reset reaches the controller as two
  // changes.
  const reset = () => {
    setVolume(1);
    setNormalize(false);
  };
  return (
    <SettingsBlock title={track.label} onReset={reset}>
      <NormalizeSwitch normalize={level?.normalize} onChange={setNormalize} />
      <VolumeSlider volume={level?.volume} onChange={setVolume} />
    </SettingsBlock>
  );
}

/** The selected clip. */
export function ClipSection() {
  const { t } = useI18n();
  const { clipCommands } = useEditingController();
  // Finds nothing when no clip is selected or the id has no clip any more; the defaults below
  // cover both.
  const clip = useTimelineState(({ clipRegions, selectedClipId }) =>
    clipRegions.find(({ id }) => id === selectedClipId),
  );
  const hasSourceAudio = useTimelineState((state) => state.hasClipSourceAudio);
  const tracks = useTimelineState((state) => state.sourceAudioTrackMeta);
  // At 1 the heading has no badge. The fallback serves the badge only: `clip && speed` below still
  // passes undefined without a clip.
  const speed = clip?.speed ?? 1;
  const isMuted = clip?.muted ?? false;
  return (
    <SettingsSection
      title={t('settings.clip.title')}
      badge={speed === 1 ? undefined : sayTimes(speed)}
    >
      <SpeedChoice speed={clip && speed} />
      <SettingsBlock title={t('settings.audio.title')}>
        <SwitchField
          label={t('settings.clip.mute')}
          description={
            hasSourceAudio && t(isMuted ? 'settings.clip.mutedState' : 'settings.clip.unmutedState')
          }
          checked={isMuted}
          onChange={clipCommands.handleClipMutedChange}
        />
        {hasSourceAudio && (
          <SwitchField
            label={t('settings.clip.separateClipFromAudio')}
            checked={clip?.showSourceAudio ?? true}
            onChange={clipCommands.handleClipShowSourceAudioChange}
          />
        )}
      </SettingsBlock>
      {clip &&
        hasSourceAudio &&
        tracks.map((track) => <SourceAudioTrackControls key={track.id} track={track} />)}
    </SettingsSection>
  );
}
