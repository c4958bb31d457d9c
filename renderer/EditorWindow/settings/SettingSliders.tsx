import { useI18n } from '../../locales/i18n';
import { SliderField, type SliderFieldProps } from '../../ui/SliderField';

/** A number that a slider sets. */
export interface NumberSetting<Field extends string>
  extends Pick<SliderFieldProps, 'min' | 'max' | 'step' | 'formatValue'> {
  field: Field;
  /** Of its name in the catalogue, where that isn't the field. */
  key?: string;
  /** Its name, where the catalogue has none. */
  text?: string;
}

export interface SettingSlidersProps<Field extends string> {
  settings: readonly NumberSetting<Field>[];
  /** Of the catalogue's settings, where the names are. */
  section: string;
  values: Readonly<Record<Field, number>>;
  /** What a double click brings back. */
  resetValues?: Readonly<Record<Field, number>>;
  onChange(field: Field, value: number): void;
}

/** A slider for each of a few numbers that are kept together. */
export function SettingSliders<Field extends string>({
  settings,
  section,
  values,
  resetValues,
  onChange,
}: SettingSlidersProps<Field>) {
  const { t } = useI18n();
  return settings.map(({ field, text, key = field, ...slider }) => (
    <SliderField
      key={field}
      {...slider}
      label={t(`settings.${section}.${key}`, text)}
      value={values[field]}
      resetValue={resetValues?.[field]}
      onChange={(value) => onChange(field, value)}
    />
  ));
}
