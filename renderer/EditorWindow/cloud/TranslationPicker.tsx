/*
 * Lets the user pick a target language and hands its code to the caller when the button is
 * pressed. The choice lives in this component, while the translating itself and its progress
 * belong to the caller.
 */
import { useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { byLabel, nameLanguages } from '../../locales/nameLanguages';
import { Button } from '../../ui/Button';
import { Select } from '../../ui/Select';

/** The languages that the service writes and speaks. */
const translationLanguages =
  'ar bn zh cs da nl en fil fi fr de el gu he hi hu id it ja kn ko ms ml mr es pt ta pa te ur vi'.split(
    ' ',
  );

/** Chooses a language and translates into it. */
export function TranslationPicker({
  label,
  isBusy,
  isTranslating,
  onTranslate,
}: {
  /** Accessible name of the choice. */
  label: string;
  /**
   * Blocks the button during any request the caller counts as busy; `isTranslating` marks the
   * button itself as working. The language can still be changed meanwhile.
   */
  isBusy: boolean;
  isTranslating: boolean;
  onTranslate(language: string): void;
}) {
  const { t, locale } = useI18n();
  // Has to be one of the codes in `translationLanguages`, or the selection would match no option.
  const [language, setLanguage] = useState('es');
  return (
    <div className="flex gap-2">
      <Select
        label={label}
        value={language}
        options={nameLanguages(translationLanguages, locale).sort(byLabel(locale))}
        onChange={setLanguage}
        className="grow"
      />
      <Button busy={isTranslating} disabled={isBusy} onClick={() => onTranslate(language)}>
        {t('cloud.translation.title')}
      </Button>
    </div>
  );
}
