/*
 * Lets the user pick the cursor's click effect from drawn tiles and writes the choice straight to
 * the appearance store. The tiles follow the order of `CLICK_EFFECTS`, and each id serves as the
 * stored value, the key of its drawing and part of its message keys. A new effect therefore needs
 * a drawing, which the `Record` type enforces, as well as a label and a description.
 */
import type { ReactNode } from 'react';
import { type MessageKeyUnder, useI18n } from '../../locales/i18n';
import { CLICK_EFFECTS, type ClickEffect } from '../../project/cursorDefaults';
import { useAppearanceState, useEditorStores } from '../document/EditorStoresProvider';
import { ChoiceTiles } from './ChoiceTiles';
import { AdvancedToggle, SettingsBlock } from './SettingsSection';

/** Circles round the middle of a square of 48. */
const drawings: Record<ClickEffect, ReactNode> = {
  none: (
    <g className="text-muted">
      <circle cx="24" cy="24" r="13.8" strokeWidth="2.2" opacity="0.75" />
      <path d="M15 33 33 15" strokeWidth="2.6" opacity="0.92" />
    </g>
  ),
  spotlight: (
    <>
      <circle cx="24" cy="24" r="13.5" strokeWidth="1.5" opacity="0.3" />
      <circle cx="24" cy="24" r="9.75" strokeWidth="1.7" opacity="0.56" />
    </>
  ),
  ripple: <circle cx="24" cy="24" r="13" strokeWidth="2" opacity="0.72" />,
  echo: (
    <>
      <circle cx="24" cy="24" r="9" strokeWidth="1.8" opacity="0.72" />
      <circle cx="24" cy="24" r="14.5" strokeWidth="1.5" opacity="0.4" />
      <circle cx="24" cy="24" r="4.25" fill="currentColor" stroke="none" opacity="0.22" />
    </>
  ),
};

/** What a click looks like. */
export function ClickEffectPicker({
  showAdvanced,
  onToggleAdvanced,
}: {
  /**
   * Held by the parent: the toggle here only reports a press, and nothing in this block shows or
   * hides the advanced settings themselves.
   */
  showAdvanced: boolean;
  onToggleAdvanced(): void;
}) {
  const { t } = useI18n();
  // The setter is read once from the store without subscribing; the two values below use the hook
  // so that the tiles follow changes.
  const { setCursorClickEffect } = useEditorStores().appearance.getState();
  const effect = useAppearanceState((state) => state.cursorClickEffect);
  // Set as the CSS `color` of every tile's svg, which strokes and fills pick up through
  // `currentColor`. The `none` drawing sets its own muted colour on its group, so it doesn't take
  // on the effect colour.
  const color = useAppearanceState((state) => state.cursorClickEffectColor);
  // Keeps the keys below short and type-checked: `say('ripple.label')` looks up
  // `settings.effects.cursorClickEffects.ripple.label`.
  const say = (key: MessageKeyUnder<'settings.effects.cursorClickEffects'>) =>
    t(`settings.effects.cursorClickEffects.${key}`);
  const title = say('title');
  return (
    <SettingsBlock
      title={title}
      actions={
        <AdvancedToggle
          label={say('advanced')}
          title={showAdvanced ? say('advancedHide') : say('advancedShow')}
          isShown={showAdvanced}
          onToggle={onToggleAdvanced}
        />
      }
    >
      <ChoiceTiles<ClickEffect>
        label={title}
        value={effect}
        onChange={setCursorClickEffect}
        options={CLICK_EFFECTS.map((id) => ({
          value: id,
          name: say(`${id}.label`),
          description: say(`${id}.description`),
          picture: (
            <svg
              viewBox="0 0 48 48"
              fill="none"
              stroke="currentColor"
              aria-hidden="true"
              className="size-12"
              style={{ color }}
            >
              {drawings[id]}
            </svg>
          ),
        }))}
      />
    </SettingsBlock>
  );
}
