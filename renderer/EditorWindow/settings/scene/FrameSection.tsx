/*
 * Edits the shadow, corner radius and padding round the recording, and lets the user switch the
 * background off and on again. The aspect ratio lives in the `ui` store and the padding in the
 * `appearance` store, so removing, restoring and resetting have to write to both. What was removed
 * is kept in the panel's context, which lets it outlast this section.
 */
import { useI18n } from '../../../locales/i18n';
import { sayNumber } from '../../../locales/say';
import { DEFAULT_PADDING, MAX_PADDING, MAX_VERTICAL_PADDING } from '../../../project/frameDefaults';
import type { FramePadding } from '../../../project/types';
import { SliderField } from '../../../ui/SliderField';
import { SwitchField } from '../../../ui/Switch';
import {
  useAppearanceState,
  useEditorStores,
  useEditorUiState,
} from '../../document/EditorStoresProvider';
import { AppearanceSliders } from '../appearanceFields';
import { SettingSliders } from '../SettingSliders';
import { AdvancedToggle, SettingsBlock, SettingsSection } from '../SettingsSection';
import { percent, share } from '../sliderUnits';
import { type RemovedFrame, useRemovedFrame, useStoredPreferences } from '../storedPreferences';

/**
 * Has no `linked`, so spreading it over a padding clears the sides but keeps whether they are
 * joined.
 */
const NO_PADDING = { top: 0, bottom: 0, left: 0, right: 0 };

const frameSettings = [
  { field: 'shadowIntensity', name: 'settings.effects.shadow', ...share },
  {
    field: 'borderRadius',
    name: 'settings.effects.radius',
    max: 50,
    step: 0.1,
    formatValue: (value: number) => `${sayNumber(value, 1, 0)}%`,
  },
] as const;

/**
 * The vertical sides have a limit of their own, and each `max` follows the spread so that it
 * replaces the 100 from `percent`.
 */
const paddingSettings = [
  { field: 'top', name: 'settings.effects.paddingTop', ...percent, max: MAX_VERTICAL_PADDING },
  {
    field: 'bottom',
    name: 'settings.effects.paddingBottom',
    ...percent,
    max: MAX_VERTICAL_PADDING,
  },
  { field: 'left', name: 'settings.effects.paddingLeft', ...percent, max: MAX_PADDING },
  { field: 'right', name: 'settings.effects.paddingRight', ...percent, max: MAX_PADDING },
] as const;

/** Keeps the sides when they part, and gives them one value when they join: one that all of them may have. */
function toggleLinked(padding: FramePadding): FramePadding {
  // Sides of 4, 4, 0 and 1 join as 2, since 9 / 4 is 2.25. The mean may include vertical sides
  // that go by another limit, so it is capped at `MAX_PADDING`, the limit of the joined slider.
  const { top, bottom, left, right, linked } = padding;
  if (linked) return { ...padding, linked: false };
  const mean = Math.min(MAX_PADDING, Math.round((top + bottom + left + right) / 4));
  return { top: mean, bottom: mean, left: mean, right: mean, linked: true };
}

/**
 * Shows one slider while the sides are linked and four when they are not. The single slider reads
 * just `top` and writes all four sides, so a linked padding must have equal sides; `toggleLinked`
 * sees to that when they join.
 */
function PaddingBlock() {
  const { t } = useI18n();
  const { setPadding } = useEditorStores().appearance.getState();
  const padding = useAppearanceState((state) => state.padding);
  const title = t('settings.effects.padding');
  return (
    <SettingsBlock
      title={title}
      actions={
        <AdvancedToggle
          label={t('settings.effects.paddingAdvanced')}
          title={
            padding.linked
              ? t('settings.effects.paddingAdvancedShow')
              : t('settings.effects.paddingAdvancedHide')
          }
          isShown={!padding.linked}
          onToggle={() => setPadding(toggleLinked)}
        />
      }
    >
      {padding.linked ? (
        <SliderField
          label={t('settings.effects.paddingAllSides')}
          value={padding.top}
          {...percent}
          max={MAX_PADDING}
          onChange={(value) =>
            setPadding({ top: value, bottom: value, left: value, right: value, linked: true })
          }
        />
      ) : (
        <div className="grid grid-cols-2 gap-2">
          <SettingSliders
            settings={paddingSettings}
            values={padding}
            onChange={(side, value) => setPadding((current) => ({ ...current, [side]: value }))}
          />
        </div>
      )}
    </SettingsBlock>
  );
}

/** The frame round the recording. */
export function FrameSection() {
  const { t } = useI18n();
  const { appearance, ui } = useEditorStores();
  const stored = useStoredPreferences();
  const [removed, setRemoved] = useRemovedFrame();
  const { top, bottom, left, right } = useAppearanceState((state) => state.padding);
  // The switch is worked out from the current frame, not from `removed`. Dragging every padding to
  // 0 at the native ratio therefore turns it on as well, without anything having been remembered.
  const isNative = useEditorUiState((state) => state.aspectRatio === 'native');

  // Takes anything with a ratio and a padding, so a remembered frame and the stored preferences
  // both fit.
  const show = ({ aspectRatio, padding }: RemovedFrame) => {
    ui.getState().setAspectRatio(aspectRatio);
    appearance.getState().setPadding(padding);
  };
  const removeBackground = (isRemoved: boolean) => {
    const { padding } = appearance.getState();
    if (isRemoved) {
      // Must come before `show`, which overwrites the ratio that is read here.
      setRemoved({ aspectRatio: ui.getState().aspectRatio, padding });
      show({ aspectRatio: 'native', padding: { ...padding, ...NO_PADDING } });
    } else {
      // `removed` is null when the frame became bare by other means than this switch; then the
      // ratio from the preferences and the default padding stand in.
      show(removed ?? { aspectRatio: stored.aspectRatio, padding: DEFAULT_PADDING });
      setRemoved(null);
    }
  };
  const reset = () => {
    const { shadowIntensity, borderRadius } = stored;
    appearance.setState({ shadowIntensity, borderRadius });
    show(stored);
    // Forgets the removed frame, or switching the background back on later would bring back a
    // frame from before the reset.
    setRemoved(null);
  };
  return (
    <SettingsSection title={t('settings.sections.frame')} onReset={reset}>
      <AppearanceSliders settings={frameSettings} />
      <PaddingBlock />
      <SwitchField
        label={t('settings.effects.removeBackground')}
        checked={isNative && top + bottom + left + right === 0}
        onChange={removeBackground}
      />
    </SettingsSection>
  );
}
