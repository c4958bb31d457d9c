/*
 * Gathers the settings for theme, language, automatic zooms, motion presets and keyboard
 * shortcuts. They are kept in different places: the theme in its own preference hook, the language
 * in the i18n context, and the motion values in the appearance store. A motion preset isn't stored
 * as a choice; a card writes the values of its preset, and the active card is found again by
 * comparing the current values with the presets.
 */
import { CrosshairSimpleIcon, WavesIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { useShallow } from 'zustand/shallow';
import { type Locale, supportedLocales, uiLanguageNames, useI18n } from '../../locales/i18n';
import {
  findMatchingMotionPreset,
  MOTION_PRESETS,
  type MotionPreset,
  type MotionPresetId,
  pickMotionValues,
} from '../../project/motionPresets';
import { classNames } from '../../ui/classNames';
import { SegmentedControl } from '../../ui/SegmentedControl';
import { Select } from '../../ui/Select';
import { type ThemePreference, useThemePreference } from '../../ui/themePreference';
import { useAppearanceState, useEditorStores } from '../document/EditorStoresProvider';
import { KeyboardShortcutsDialog } from '../shortcuts/KeyboardShortcutsDialog';
import { AppearanceSwitch } from './appearanceFields';
import { PlainSection, SettingsSection } from './SettingsSection';

function ThemeChoice() {
  const { t } = useI18n();
  const { preference, setPreference } = useThemePreference();
  return (
    <SegmentedControl<ThemePreference>
      label={t('editor.theme.appearance')}
      value={preference}
      onChange={setPreference}
      options={[
        { value: 'light', label: t('editor.theme.light') },
        { value: 'dark', label: t('editor.theme.dark') },
        { value: 'system', label: t('editor.theme.system') },
      ]}
    />
  );
}

/**
 * The options come from supportedLocales and are labelled from uiLanguageNames, not through t, so
 * a language has the same name whatever locale is active.
 */
function LanguageChoice() {
  const { t, locale, setLocale } = useI18n();
  return (
    <Select<Locale>
      label={t('common.app.language')}
      value={locale}
      onChange={setLocale}
      options={supportedLocales.map((value) => ({ value, label: uiLanguageNames[value] }))}
    />
  );
}

/**
 * Typed by preset id, so a new id doesn't compile until it has an icon here.
 */
const presetIcons: Record<MotionPresetId, ReactNode> = {
  focused: <CrosshairSimpleIcon size={20} />,
  smooth: <WavesIcon size={20} />,
};

/**
 * Clicking merges the preset's motion values into the appearance and leaves its other fields
 * alone. isActive comes from the parent, which follows the store, so the card needs no state for
 * being pressed.
 */
function MotionPresetCard({ preset, isActive }: { preset: MotionPreset; isActive: boolean }) {
  const { t } = useI18n();
  const { appearance } = useEditorStores();
  // Message keys are built from the preset's id, so a new preset needs both a label and a
  // description in the translations.
  const say = (key: 'label' | 'description') =>
    t(`settings.effects.motionPresets.${preset.id}.${key}`);
  return (
    <button
      type="button"
      aria-pressed={isActive}
      onClick={() => appearance.setState(pickMotionValues(preset))}
      className={classNames(
        'flex flex-col items-start gap-1 rounded-tile p-3 text-left transition-[background-color,box-shadow]',
        isActive
          ? 'bg-accent-soft shadow-[inset_0_0_0_1.5px_var(--accent)]'
          : 'bg-control hover:bg-control-hover',
      )}
    >
      <span className={isActive ? 'text-accent-text' : 'text-muted'}>{presetIcons[preset.id]}</span>
      <span className="text-base font-medium">{say('label')}</span>
      <span className="text-sm text-pretty text-muted">{say('description')}</span>
    </button>
  );
}

function MotionPresets() {
  // The selector picks several values into one object. useShallow compares them one by one, so a
  // new object with equal values doesn't count as a change and cause another render.
  const values = useAppearanceState(useShallow(pickMotionValues));
  // Values that fit no preset mark 'focused' as active, so a pressed card doesn't prove that the
  // store holds exactly its values.
  const active = findMatchingMotionPreset(values) ?? 'focused';
  return (
    <div className="grid grid-cols-2 gap-2">
      {MOTION_PRESETS.map((preset) => (
        <MotionPresetCard key={preset.id} preset={preset} isActive={preset.id === active} />
      ))}
    </div>
  );
}

/** The settings that concern the whole edit. */
export function GeneralSettingsSection() {
  const { t } = useI18n();
  return (
    <>
      <SettingsSection title={t('editor.theme.appearance')}>
        <ThemeChoice />
      </SettingsSection>
      <SettingsSection title={t('common.app.language')}>
        <LanguageChoice />
      </SettingsSection>
      <PlainSection>
        <AppearanceSwitch
          field="autoApplyFreshRecordingAutoZooms"
          label={t('settings.effects.autoApplyFreshRecordingZooms')}
          description={t('settings.effects.autoApplyFreshRecordingZoomsDescription')}
        />
        <AppearanceSwitch
          field="connectZooms"
          label={t('settings.effects.connectZooms')}
          description={t('settings.effects.connectZoomsDescription')}
        />
      </PlainSection>
      <SettingsSection title={t('settings.effects.motionPresetsTitle')}>
        <MotionPresets />
      </SettingsSection>
      <SettingsSection title={t('editor.keyboardShortcuts.title')}>
        <KeyboardShortcutsDialog
          triggerLabel={t('editor.keyboardShortcuts.customize')}
          triggerClassName="w-full"
        />
      </SettingsSection>
    </>
  );
}
