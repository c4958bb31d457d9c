import { SliderField, type SliderFieldProps } from '../../ui/SliderField';
import { SwitchField, type SwitchFieldProps } from '../../ui/Switch';
import type { AppearanceValues } from '../document/appearanceStore';
import { useAppearanceState, useEditorStores } from '../document/EditorStoresProvider';
import type { EditorPreferences } from '../document/editorPreferences';
import { useStoredPreferences } from './storedPreferences';

type FieldOf<Type> = {
  [Key in keyof AppearanceValues]: AppearanceValues[Key] extends Type ? Key : never;
}[keyof AppearanceValues];

type NumberField = FieldOf<number> & keyof EditorPreferences;

interface AppearanceSliderProps
  extends Omit<SliderFieldProps, 'value' | 'onChange' | 'resetValue'> {
  field: NumberField;
}

/** Sets one number of the edit's look. */
export function AppearanceSlider({ field, ...slider }: AppearanceSliderProps) {
  const { appearance } = useEditorStores();
  const stored = useStoredPreferences();
  const value = useAppearanceState((state) => state[field]);
  return (
    <SliderField
      {...slider}
      value={value}
      resetValue={stored[field]}
      onChange={(next) => appearance.setState({ [field]: next })}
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
