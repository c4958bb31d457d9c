/*
 * Puts the making of captions and their look into one panel. Every control reads and writes the
 * same caption settings through one hook, so the header's switch, the animation, the colour and
 * the sliders stay in step without passing values around. The sliders are described as data in a
 * table, where each row names the setting that it changes.
 */
import { useI18n } from '../../../locales/i18n';
import { sayNumber } from '../../../locales/say';
import { DEFAULT_AUTO_CAPTION_SETTINGS } from '../../../project/captionDefaults';
import { CAPTION_ANIMATION_STYLES, type CaptionAnimationStyle } from '../../../project/types';
import { ColorField } from '../../../ui/ColorPicker';
import { Select } from '../../../ui/Select';
import { EndSwitch, SwitchField } from '../../../ui/Switch';
import { LabelledRow } from '../LabelledRow';
import { SettingSliders } from '../SettingSliders';
import { PlainSection, SettingsBlock, SettingsSection } from '../SettingsSection';
import { percent, pixels, share } from '../sliderUnits';
import { CaptionGeneration } from './CaptionGeneration';
import { useCaptionSettings } from './useCaptionSettings';

/**
 * In each row the spread unit comes before the limits, so a `min` or `max` written after it wins:
 * `maxWidth` runs from 40 to 95, whatever limits the unit brings. `as const` keeps the field names
 * as literal types, so that they can be matched with the settings.
 */
const fontSettings = [
  { field: 'fontSize', name: 'settings.captions.fontSize', ...pixels, min: 16, max: 72 },
  { field: 'maxRows', name: 'settings.captions.rowCount', min: 1, max: 4 },
  { field: 'bottomOffset', name: 'settings.captions.bottomOffset', ...percent, max: 30 },
  { field: 'maxWidth', name: 'settings.captions.maxWidth', ...percent, min: 40, max: 95 },
  {
    field: 'boxRadius',
    name: 'settings.captions.boxRadius',
    max: 40,
    step: 0.5,
    // A whole value such as 12 asks for no decimals, and 12.5 asks for one. With a step of 0.5,
    // one decimal is enough.
    formatValue: (value: number) => `${sayNumber(value, value % 1 === 0 ? 0 : 1)}px`,
  },
  { field: 'backgroundOpacity', name: 'settings.captions.backgroundOpacity', ...share },
] as const;

/**
 * The last part of each translation key. `satisfies` makes the build fail when an animation style
 * has no entry here, while `as const` keeps the exact strings, from which the typed keys are put
 * together.
 */
const animationNames = {
  none: 'animationOff',
  fade: 'animationFade',
  rise: 'animationRise',
  pop: 'animationPop',
} as const satisfies Record<CaptionAnimationStyle, string>;

function Style() {
  const { t } = useI18n();
  const [settings, change] = useCaptionSettings();
  const animation = t('settings.captions.animation');
  const colorLabel = t('settings.captions.textColor');
  return (
    <PlainSection>
      <LabelledRow label={animation}>
        <Select<CaptionAnimationStyle>
          label={animation}
          value={settings.animationStyle}
          onChange={(value) => change({ animationStyle: value })}
          options={CAPTION_ANIMATION_STYLES.map((style) => ({
            value: style,
            label: t(`settings.captions.${animationNames[style]}`),
          }))}
          className="w-full"
        />
      </LabelledRow>
      <SwitchField
        label={t('settings.captions.timelineQuickAdd')}
        checked={settings.timelineQuickAdd}
        onChange={(value) => change({ timelineQuickAdd: value })}
      />
      <LabelledRow label={colorLabel}>
        <ColorField
          label={colorLabel}
          value={settings.textColor}
          onChange={(value) => change({ textColor: value })}
          className="w-full"
        />
      </LabelledRow>
      <SettingsBlock title={t('settings.captions.fontSettings')}>
        <SettingSliders
          settings={fontSettings}
          values={settings}
          onChange={(field, value) => change({ [field]: value })}
        />
      </SettingsBlock>
    </PlainSection>
  );
}

/** Making captions, and their look. */
export function CaptionsSection() {
  const { t } = useI18n();
  // Reset goes through the same `change` as a single control does: the defaults are merged over
  // the present settings, so a field that the defaults didn't name would keep its value.
  const [{ enabled }, change] = useCaptionSettings();
  return (
    <>
      <SettingsSection
        title={t('settings.sections.captions')}
        onReset={() => change(DEFAULT_AUTO_CAPTION_SETTINGS)}
        actions={
          <EndSwitch
            label={t('settings.captions.enabled')}
            checked={enabled}
            onChange={(value) => change({ enabled: value })}
          />
        }
      >
        <CaptionGeneration />
      </SettingsSection>
      <Style />
    </>
  );
}
