import { useI18n } from '../../locales/i18n';
import { SliderField } from '../../ui/SliderField';
import { SwitchField } from '../../ui/Switch';
import { useTimelineState } from '../document/EditorStoresProvider';
import { useEditingController } from '../editing/EditorProvider';
import { formatShare } from './formatValues';
import { SettingsSection } from './SettingsSection';

/** The selected sound that the user has added. */
export function AudioSection() {
  const { t } = useI18n();
  const { handleAudioVolumeChange, handleAudioNormalizeChange } =
    useEditingController().audioCommands;
  const region = useTimelineState(({ audioRegions, selectedAudioId }) =>
    audioRegions.find(({ id }) => id === selectedAudioId),
  );
  const reset = () => {
    handleAudioVolumeChange(1);
    handleAudioNormalizeChange(false);
  };
  return (
    <SettingsSection title={t('settings.audio.volumeTitle', 'Audio')} onReset={reset}>
      <SliderField
        label={t('settings.audio.volume', 'Volume')}
        value={region?.volume ?? 1}
        max={1}
        step={0.01}
        formatValue={formatShare}
        onChange={handleAudioVolumeChange}
      />
      <SwitchField
        label={t('settings.audio.normalize', 'Normalize')}
        checked={region?.normalize ?? false}
        onChange={handleAudioNormalizeChange}
      />
    </SettingsSection>
  );
}
