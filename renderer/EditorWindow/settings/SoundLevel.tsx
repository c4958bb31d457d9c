/*
 * Two fields for one sound, its volume and whether it is normalized; both leave the value to the
 * caller.
 */
import { useI18n } from '../../locales/i18n';
import { SliderField } from '../../ui/SliderField';
import { SwitchField } from '../../ui/Switch';
import { share } from './sliderUnits';

// How loud one sound is.

export function VolumeSlider({
  volume = 1,
  onChange,
}: {
  /**
   * Undefined shows as 1, and nothing is reported until the slider is moved.
   */
  volume: number | undefined;
  onChange(volume: number): void;
}) {
  const { t } = useI18n();
  return (
    <SliderField {...share} label={t('settings.audio.volume')} value={volume} onChange={onChange} />
  );
}

export function NormalizeSwitch({
  normalize = false,
  onChange,
}: {
  /**
   * Undefined shows as off.
   */
  normalize: boolean | undefined;
  onChange(normalize: boolean): void;
}) {
  const { t } = useI18n();
  return (
    <SwitchField label={t('settings.audio.normalize')} checked={normalize} onChange={onChange} />
  );
}
