import { useState } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Select } from '../../ui/Select';

/** The languages that the service writes and speaks. */
const translationLanguages = [
  ['ar', 'Arabic'],
  ['bn', 'Bengali'],
  ['zh', 'Chinese'],
  ['cs', 'Czech'],
  ['da', 'Danish'],
  ['nl', 'Dutch'],
  ['en', 'English'],
  ['fil', 'Filipino'],
  ['fi', 'Finnish'],
  ['fr', 'French'],
  ['de', 'German'],
  ['el', 'Greek'],
  ['gu', 'Gujarati'],
  ['he', 'Hebrew'],
  ['hi', 'Hindi'],
  ['hu', 'Hungarian'],
  ['id', 'Indonesian'],
  ['it', 'Italian'],
  ['ja', 'Japanese'],
  ['kn', 'Kannada'],
  ['ko', 'Korean'],
  ['ms', 'Malay'],
  ['ml', 'Malayalam'],
  ['mr', 'Marathi'],
  ['es', 'Spanish'],
  ['pt', 'Portuguese'],
  ['ta', 'Tamil'],
  ['pa', 'Punjabi'],
  ['te', 'Telugu'],
  ['ur', 'Urdu'],
  ['vi', 'Vietnamese'],
] as const;

const options = translationLanguages.map(([value, label]) => ({ value, label }));

/** Chooses a language and translates into it. */
export function TranslationPicker({
  label,
  isBusy,
  isTranslating,
  onTranslate,
}: {
  /** Accessible name of the choice. */
  label: string;
  isBusy: boolean;
  isTranslating: boolean;
  onTranslate(language: string): void;
}) {
  const { t } = useI18n();
  const [language, setLanguage] = useState('es');
  return (
    <div className="flex gap-2">
      <Select
        label={label}
        value={language}
        options={options}
        onChange={setLanguage}
        className="grow"
      />
      <Button busy={isTranslating} disabled={isBusy} onClick={() => onTranslate(language)}>
        {t('cloud.translation.title')}
      </Button>
    </div>
  );
}
