import { useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { SliderField } from '../../ui/SliderField';
import { SwitchField } from '../../ui/Switch';
import {
  useAppearanceState,
  useEditorStores,
  useEditorUiState,
} from '../document/EditorStoresProvider';
import { pickFields } from '../document/lookFields';
import { swayToSliderValue } from '../scene/cursor/cursorSway';
import { AppearanceSlider, AppearanceSwitch } from './appearanceFields';
import { ClickEffectPicker } from './ClickEffectPicker';
import { CursorStylePicker } from './CursorStylePicker';
import { formatFactor, formatMs, formatShare } from './formatValues';
import { SettingsSection } from './SettingsSection';
import { SwatchRow } from './SwatchRow';
import { useStoredPreferences } from './storedPreferences';

const CURSOR_FIELDS = [
  'showCursor',
  'loopCursor',
  'cursorStyle',
  'cursorSize',
  'cursorSmoothing',
  'cursorSpringStiffnessMultiplier',
  'cursorSpringDampingMultiplier',
  'cursorSpringMassMultiplier',
  'cursorClickEffect',
  'cursorClickEffectColor',
  'cursorClickEffectScale',
  'cursorClickEffectOpacity',
  'cursorClickEffectDurationMs',
  'cursorClickBounce',
  'cursorClickBounceDuration',
  'cursorSway',
] as const;

const clickEffectColorPalette = [
  '#2563EB',
  '#EF4444',
  '#F59E0B',
  '#22C55E',
  '#A855F7',
  '#EC4899',
  '#14B8A6',
  '#F97316',
];

function ClickEffectControls() {
  const { t } = useI18n();
  const { setCursorClickEffectColor } = useEditorStores().appearance.getState();
  const color = useAppearanceState((state) => state.cursorClickEffectColor);
  return (
    <>
      <SwatchRow
        label={t('settings.effects.cursorClickEffects.color', 'Effect Color')}
        colors={clickEffectColorPalette}
        value={color}
        onChange={setCursorClickEffectColor}
        colorName="Effect color"
        pickerName="Custom effect color picker"
      />
      <AppearanceSlider
        field="cursorClickEffectScale"
        label={t('settings.effects.cursorClickEffects.size', 'Effect Size')}
        min={0.5}
        max={2}
        step={0.05}
        formatValue={formatFactor}
      />
      <AppearanceSlider
        field="cursorClickEffectOpacity"
        label={t('settings.effects.cursorClickEffects.opacity', 'Effect Opacity')}
        max={1}
        step={0.01}
        formatValue={formatShare}
      />
      <AppearanceSlider
        field="cursorClickEffectDurationMs"
        label={t('settings.effects.cursorClickEffects.duration', 'Effect Duration')}
        min={120}
        max={1200}
        step={10}
        formatValue={formatMs}
      />
    </>
  );
}

function SwaySlider() {
  const { t } = useI18n();
  const { setCursorSway } = useEditorStores().appearance.getState();
  const { cursorSway: storedSway } = useStoredPreferences();
  const sway = useAppearanceState((state) => state.cursorSway);
  return (
    <SliderField
      label={t('settings.effects.cursorSway', 'Cursor Sway')}
      value={swayToSliderValue(sway)}
      resetValue={swayToSliderValue(storedSway)}
      max={1}
      step={0.025}
      formatValue={(value) => (value > 0 ? formatFactor(value) : t('settings.effects.off', 'Off'))}
      onChange={(value) => setCursorSway(2 * value)}
    />
  );
}

/** An explicit choice ends what the open recording says. */
function ShowCursorSwitch() {
  const { t } = useI18n();
  const { handleShowCursorChange } = useEditorStores().ui.getState();
  const ofSession = useEditorUiState((state) => state.sessionShowCursorOverride);
  const ofLook = useAppearanceState((state) => state.showCursor);
  return (
    <SwitchField
      label={t('settings.effects.showCursor', 'Show Cursor')}
      checked={ofSession ?? ofLook}
      onChange={handleShowCursorChange}
    />
  );
}

/** How the pointer is drawn over the recording. */
export function CursorSection() {
  const { t } = useI18n();
  const { appearance, ui } = useEditorStores();
  const stored = useStoredPreferences();
  const [showsEffectControls, setShowsEffectControls] = useState(false);

  const resetCursorSettings = () => {
    appearance.setState(pickFields(stored, CURSOR_FIELDS));
    ui.getState().handleShowCursorChange(stored.showCursor);
  };
  return (
    <SettingsSection title={t('settings.sections.cursor', 'Cursor')} onReset={resetCursorSettings}>
      <ShowCursorSwitch />
      <AppearanceSwitch
        field="loopCursor"
        label={t('settings.effects.loopCursor', 'Loop cursor')}
      />
      <CursorStylePicker />
      <AppearanceSlider
        field="cursorSize"
        label={t('settings.effects.cursorSize', 'Cursor Size')}
        min={0.5}
        max={10}
        step={0.05}
        formatValue={formatFactor}
      />
      <ClickEffectPicker
        showAdvanced={showsEffectControls}
        onToggleAdvanced={() => setShowsEffectControls((isShown) => !isShown)}
      />
      {showsEffectControls && <ClickEffectControls />}
      <AppearanceSlider
        field="cursorClickBounce"
        label={t('settings.effects.cursorClickBounce', 'Cursor Click Bounce')}
        max={5}
        step={0.05}
        formatValue={formatFactor}
      />
      <AppearanceSlider
        field="cursorClickBounceDuration"
        label={t('settings.effects.cursorClickBounceDuration', 'Bounce Speed')}
        min={60}
        max={500}
        step={5}
        formatValue={formatMs}
      />
      <SwaySlider />
    </SettingsSection>
  );
}
