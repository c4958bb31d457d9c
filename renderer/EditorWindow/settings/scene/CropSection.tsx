/*
 * Shows four sliders that say how much is cut off each side of the recording. The store holds the
 * crop as a rectangle, so `getCropInsets` turns it into percents for display, and `cropSide` turns
 * each slider change back into a rectangle. The percents themselves are not stored.
 */
import { useI18n } from '../../../locales/i18n';
import { DEFAULT_CROP_REGION } from '../../../project/frameDefaults';
import { useAppearanceState, useEditorStores } from '../../document/EditorStoresProvider';
import { SettingSliders } from '../SettingSliders';
import { SettingsSection } from '../SettingsSection';
import { percent } from '../sliderUnits';
import { cropSide, getCropInsets } from './cropSides';

/**
 * `max` has to come after the spread of `percent`, whose own maximum of 100 would otherwise win.
 */
const cropSettings = (['top', 'bottom', 'left', 'right'] as const).map((field) => ({
  field,
  name: `settings.crop.${field}` as const,
  ...percent,
  max: 50,
}));

/** What is cut off each side of the recording. */
export function CropSection() {
  const { t } = useI18n();
  const { setCropRegion } = useEditorStores().appearance.getState();
  const insets = getCropInsets(useAppearanceState((state) => state.cropRegion));
  // The insets are rounded to whole percents, so a cut of 0.4% counts as none and offers no reset.
  const isCropped = Object.values(insets).some((inset) => inset > 0);
  return (
    <SettingsSection
      title={t('settings.sections.crop')}
      onReset={isCropped ? () => setCropRegion({ ...DEFAULT_CROP_REGION }) : undefined}
    >
      <div className="grid grid-cols-2 gap-2">
        <SettingSliders
          settings={cropSettings}
          values={insets}
          onChange={(side, inset) => setCropRegion((current) => cropSide(current, side, inset))}
        />
      </div>
    </SettingsSection>
  );
}
