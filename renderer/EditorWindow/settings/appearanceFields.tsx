/*
 * Binds sliders and switches to the store that keeps the edit's look. A control names a field; the
 * value is read through a subscription and a change is written straight back under that name. The
 * types let a slider name only number fields and a switch only boolean ones.
 */
import { useShallow } from 'zustand/shallow';
import { pickFields } from '../../project/pickFields';
import { SwitchField, type SwitchFieldProps } from '../../ui/Switch';
import type { AppearanceValues } from '../document/appearanceStore';
import { useAppearanceState, useEditorStores } from '../document/EditorStoresProvider';
import type { EditorPreferences } from '../document/editorPreferences';
import { type NumberSetting, SettingSliders } from './SettingSliders';

/**
 * Maps each key to itself or to `never`, then reads out all the values as a union, in which
 * `never` vanishes. What remains are the names of the fields whose values fit `Type`.
 */
type FieldOf<Type> = {
  [Key in keyof AppearanceValues]: AppearanceValues[Key] extends Type ? Key : never;
}[keyof AppearanceValues];

type NumberField = FieldOf<number> & keyof EditorPreferences;

/** Sets numbers of the edit's look. */
export function AppearanceSliders({
  settings,
}: {
  settings: readonly NumberSetting<NumberField>[];
}) {
  const { appearance } = useEditorStores();
  const fields = settings.map(({ field }) => field);
  // `useShallow` compares the picked values one by one, so a change to some other field of the
  // look doesn't draw these sliders again.
  const values = useAppearanceState(useShallow((state) => pickFields(state, fields)));
  return (
    <SettingSliders
      settings={settings}
      values={values}
      onChange={(field, value) => appearance.setState({ [field]: value })}
    />
  );
}

interface AppearanceSwitchProps extends Omit<SwitchFieldProps, 'checked' | 'onChange'> {
  field: FieldOf<boolean>;
}

export function AppearanceSwitch({ field, ...rest }: AppearanceSwitchProps) {
  const { appearance } = useEditorStores();
  const checked = useAppearanceState((state) => state[field]);
  return (
    <SwitchField
      {...rest}
      checked={checked}
      onChange={(next) => appearance.setState({ [field]: next })}
    />
  );
}
