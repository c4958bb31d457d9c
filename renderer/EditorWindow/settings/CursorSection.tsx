/*
 * Draws the cursor settings: style, size, click effect, bounce and sway, with switches for
 * visibility and looping in the heading. The tables of settings describe sliders that read and
 * write appearance fields by name, while colour and sway have setters of their own. Visibility is
 * spread over two stores, because the session can override what the look says, so both showing it
 * and resetting it have to take the override into account.
 */
import { useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { APPEARANCE_LOOK_FIELDS } from '../../project/editFields';
import { isMotionField } from '../../project/motionPresets';
import { pickFields } from '../../project/pickFields';
import { swayToSliderValue } from '../../scene/cursor/cursorSway';
import { SliderField } from '../../ui/SliderField';
import { EndSwitch } from '../../ui/Switch';
import {
  useAppearanceState,
  useEditorStores,
  useEditorUiState,
} from '../document/EditorStoresProvider';
import { AppearanceSliders } from './appearanceFields';
import { ClickEffectPicker } from './ClickEffectPicker';
import { CursorStylePicker } from './CursorStylePicker';
import { SettingsSection } from './SettingsSection';
import { SwatchRow } from './SwatchRow';
import { factor, formatFactor, milliseconds, share } from './sliderUnits';
import { useStoredPreferences } from './storedPreferences';

/** How the cursor moves is one choice with how the camera does, and made elsewhere. */
const CURSOR_FIELDS = APPEARANCE_LOOK_FIELDS.filter(
  (field) => /cursor/i.test(field) && !isMotionField(field),
);

/**
 * A colour needs no translation of its own when it is added here, since nameColor puts the hex
 * text into one shared message.
 */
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

/**
 * In these tables the spread unit comes before min, max and step, so that the values written out
 * here win over those of the unit. With the order turned round, a unit's own range would replace
 * them.
 */
const sizeSettings = [
  { field: 'cursorSize', name: 'settings.effects.cursorSize', ...factor, min: 0.5, max: 10 },
] as const;
const clickEffectSettings = [
  {
    field: 'cursorClickEffectScale',
    name: 'settings.effects.cursorClickEffects.size',
    ...factor,
    min: 0.5,
    max: 2,
  },
  {
    field: 'cursorClickEffectOpacity',
    name: 'settings.effects.cursorClickEffects.opacity',
    ...share,
  },
  {
    field: 'cursorClickEffectDurationMs',
    name: 'settings.effects.cursorClickEffects.duration',
    ...milliseconds,
    min: 120,
    max: 1200,
    step: 10,
  },
] as const;
const bounceSettings = [
  { field: 'cursorClickBounce', name: 'settings.effects.cursorClickBounce', ...factor, max: 5 },
  {
    field: 'cursorClickBounceDuration',
    name: 'settings.effects.cursorClickBounceDuration',
    ...milliseconds,
    min: 60,
    max: 500,
    step: 5,
  },
] as const;

function ClickEffectControls() {
  const { t } = useI18n();
  // The setter is read once from the store without subscribing; the colour needs the hook, so that
  // a change renders the swatches again.
  const { setCursorClickEffectColor } = useEditorStores().appearance.getState();
  const color = useAppearanceState((state) => state.cursorClickEffectColor);
  return (
    <>
      <SwatchRow
        label={t('settings.effects.cursorClickEffects.color')}
        colors={clickEffectColorPalette}
        value={color}
        onChange={setCursorClickEffectColor}
        nameColor={(hex) => t('settings.effects.cursorClickEffects.colorNamed', { color: hex })}
        pickerName={t('settings.effects.cursorClickEffects.customColor')}
        pickerCaption={t('settings.background.pick')}
      />
      <AppearanceSliders settings={clickEffectSettings} />
    </>
  );
}

/**
 * The slider runs from 0 to 1, but the store gets twice its value: 0.5 on the slider stores 1, and
 * one step of 0.025 moves the stored sway by 0.05. swayToSliderValue leads the other way, so it
 * and the factor 2 have to change together. The text beside the slider is made from the slider's
 * value, not from the stored one.
 */
function SwaySlider() {
  const { t } = useI18n();
  const { setCursorSway } = useEditorStores().appearance.getState();
  const sway = useAppearanceState((state) => state.cursorSway);
  return (
    <SliderField
      label={t('settings.effects.cursorSway')}
      value={swayToSliderValue(sway)}
      max={1}
      step={0.025}
      formatValue={(value) => (value > 0 ? formatFactor(value) : t('settings.effects.off'))}
      onChange={(value) => setCursorSway(2 * value)}
    />
  );
}

function HeadingSwitches() {
  const { t } = useI18n();
  const { appearance, ui } = useEditorStores();
  // Null or undefined means that the session has no say and the look decides. An override of false
  // still wins, because ?? passes over nothing else.
  const ofSession = useEditorUiState((state) => state.sessionShowCursorOverride);
  const ofLook = useAppearanceState((state) => state.showCursor);
  const isLooping = useAppearanceState((state) => state.loopCursor);
  return (
    <div className="flex flex-col items-end gap-2">
      <EndSwitch
        label={t('settings.effects.showCursor')}
        checked={ofSession ?? ofLook}
        // An explicit choice ends what the open recording says.
        onChange={ui.getState().handleShowCursorChange}
      />
      <EndSwitch
        label={t('settings.effects.loopCursor')}
        checked={isLooping}
        onChange={appearance.getState().setLoopCursor}
      />
    </div>
  );
}

/** How the pointer is drawn over the recording. */
export function CursorSection() {
  const { t } = useI18n();
  const { appearance, ui } = useEditorStores();
  const stored = useStoredPreferences();
  // Kept in the component, so the extra controls are folded away again when the section is mounted
  // anew.
  const [showsEffectControls, setShowsEffectControls] = useState(false);

  // Puts the stored preferences back for CURSOR_FIELDS, which leaves out the motion fields.
  // Visibility also goes through its handler: writing the look alone would leave a session
  // override standing, and the switch in the heading would go on showing that.
  const resetCursorSettings = () => {
    appearance.setState(pickFields(stored, CURSOR_FIELDS));
    ui.getState().handleShowCursorChange(stored.showCursor);
  };
  return (
    <SettingsSection
      title={t('settings.sections.cursor')}
      onReset={resetCursorSettings}
      actions={<HeadingSwitches />}
    >
      <CursorStylePicker />
      <AppearanceSliders settings={sizeSettings} />
      <ClickEffectPicker
        showAdvanced={showsEffectControls}
        onToggleAdvanced={() => setShowsEffectControls((isShown) => !isShown)}
      />
      {showsEffectControls && <ClickEffectControls />}
      <AppearanceSliders settings={bounceSettings} />
      <SwaySlider />
    </SettingsSection>
  );
}
