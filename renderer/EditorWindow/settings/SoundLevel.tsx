import { useI18n } from '../../locales/i18n';
import { SliderField } from '../../ui/SliderField';
import { SwitchField } from '../../ui/Switch';
import { share } from './sliderUnits';

interface SoundLevelProps {
  level: { volume: number; normalize?: boolean } | undefined;
  onVolumeChange(volume: number): void;
  onNormalizeChange(normalize: boolean): void;
}

/** How loud one sound is. */
export function SoundLevel({ level, onVolumeChange, onNormalizeChange }: SoundLevelProps) {
  const { t } = useI18n();
  return (
    <>
      <SliderField
        {...share}
        label={t('settings.audio.volume')}
        value={level?.volume ?? 1}
        onChange={onVolumeChange}
      />
      <SwitchField
        label={t('settings.audio.normalize')}
        checked={level?.normalize ?? false}
        onChange={onNormalizeChange}
      />
    </>
  );
}
