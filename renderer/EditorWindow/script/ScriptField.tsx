/*
 * A text area bound to the shared draft: it shows the draft or, while that is null, the saved
 * script, and passes each change to setDraft, so other readers of the state see it too.
 */
import { useI18n } from '../../locales/i18n';
import { TextArea } from '../../ui/TextField';
import { scriptText } from './scriptText';
import { useVoiceover, useVoiceoverState } from './VoiceoverProvider';

/** As high as its text, unless the user drags it to another height. */
const growing = { minHeight: 160, resize: 'vertical', fieldSizing: 'content' } as const;

export function ScriptField({
  placeholder,
  disabled,
}: {
  placeholder?: string;
  disabled?: boolean;
}) {
  const { t } = useI18n();
  const { setDraft } = useVoiceover();
  // An emptied field stays empty; only a null draft lets the saved text return.
  const text = useVoiceoverState(({ draft, instructions }) => draft ?? scriptText(instructions));
  return (
    <TextArea
      aria-label={t('cloud.script.field')}
      value={text}
      onChange={setDraft}
      placeholder={placeholder}
      disabled={disabled}
      style={growing}
    />
  );
}
