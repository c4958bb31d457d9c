import { useI18n } from '../../../locales/i18n';
import { DEFAULT_CROP_REGION } from '../../../projectPersistence/frameDefaults';
import { SliderField } from '../../../ui/SliderField';
import { useAppearanceState, useEditorStores } from '../../document/EditorStoresProvider';
import { formatPercent } from '../formatValues';
import { SettingsSection } from '../SettingsSection';
import { type CropSide, cropSide, getCropInset } from './cropSides';

/** What is cut off each side of the recording. */
export function CropSection() {
  const { t } = useI18n();
  const { setCropRegion } = useEditorStores().appearance.getState();
  const crop = useAppearanceState((state) => state.cropRegion);
  const sides: [CropSide, string][] = [
    ['top', t('settings.crop.top', 'Top')],
    ['bottom', t('settings.crop.bottom', 'Bottom')],
    ['left', t('settings.crop.left', 'Left')],
    ['right', t('settings.crop.right', 'Right')],
  ];
  const isCropped = sides.some(([side]) => getCropInset(crop, side) > 0);
  return (
    <SettingsSection
      title={t('settings.sections.crop', 'Crop')}
      onReset={isCropped ? () => setCropRegion({ ...DEFAULT_CROP_REGION }) : undefined}
    >
      <div className="grid grid-cols-2 gap-2">
        {sides.map(([side, label]) => (
          <SliderField
            key={side}
            label={label}
            value={getCropInset(crop, side)}
            max={50}
            formatValue={formatPercent}
            onChange={(percent) => setCropRegion((current) => cropSide(current, side, percent))}
          />
        ))}
      </div>
    </SettingsSection>
  );
}
