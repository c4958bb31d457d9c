import { type MessageKey, useI18n } from '../../locales/i18n';
import { SliderField, type SliderFieldProps } from '../../ui/SliderField';

/** A number that a slider sets. */
export interface NumberSetting<Field extends string>
  extends Pick<SliderFieldProps, 'min' | 'max' | 'step' | 'formatValue'> {
  field: Field;
  name: MessageKey;
}

interface SettingSlidersProps<Field extends string> {
  settings: readonly NumberSetting<Field>[];
  values: Readonly<Record<Field, number>>;
  onChange(field: Field, value: number): void;
}

/** A slider for each of a few numbers that are kept together. */
export function SettingSliders<Field extends string>({
  settings,
  values,
  onChange,
}: SettingSlidersProps<Field>) {
  const { t } = useI18n();
  return settings.map(({ field, name, ...slider }) => (
    <SliderField
      key={field}
      {...slider}
      label={t(name)}
      value={values[field]}
      onChange={(value) => onChange(field, value)}
    />
  ));
}
