/*
 * Binds the volume slider and the normalize switch to the audio region selected in the timeline,
 * and sends changes through the editing controller's audio commands.
 */
import { useI18n } from '../../locales/i18n';
import { useTimelineState } from '../document/EditorStoresProvider';
import { useEditingController } from '../editor/EditorProvider';
import { SettingsSection } from './SettingsSection';
import { NormalizeSwitch, VolumeSlider } from './SoundLevel';

/** The selected sound that the user has added. */
export function AudioSection() {
  const { t } = useI18n();
  const { handleAudioVolumeChange, handleAudioNormalizeChange } =
    useEditingController().audioCommands;
  // Undefined when no region has the selected id, hence the optional reads below.
  const region = useTimelineState(({ audioRegions, selectedAudioId }) =>
    audioRegions.find(({ id }) => id === selectedAudioId),
  );
  // Goes through the same two handlers as the controls: volume 1, normalizing off.
  const reset = () => {
    handleAudioVolumeChange(1);
    handleAudioNormalizeChange(false);
  };
  return (
    <SettingsSection title={t('settings.audio.volumeTitle')} onReset={reset}>
      <VolumeSlider volume={region?.volume} onChange={handleAudioVolumeChange} />
      <NormalizeSwitch normalize={region?.normalize} onChange={handleAudioNormalizeChange} />
    </SettingsSection>
  );
}
