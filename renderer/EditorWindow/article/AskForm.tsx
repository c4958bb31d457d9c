/*
 * Sends a wish in free words to the desk and shows the latest reply below the field. The typed
 * text lives here, while `busy` and `reply` come from the desk's store. The field stays open while
 * the service works; only sending is blocked until it is done.
 */
import { ArrowUpIcon } from '@phosphor-icons/react';
import { type FormEvent, useState } from 'react';
import { useStore } from 'zustand';
import { useI18n } from '../../locales/i18n';
import { IconButton } from '../../ui/IconButton';
import { TextField } from '../../ui/TextField';
import { CloudPanelHint, CloudPanelSection } from '../cloud/CloudPanel';
import type { ArticleDesk } from './createArticleDesk';

/** Has the article changed in the user's own words. */
export function AskForm({ desk }: { desk: Pick<ArticleDesk, 'state' | 'ask'> }) {
  const { t } = useI18n();
  const busy = useStore(desk.state, (state) => state.busy);
  const reply = useStore(desk.state, (state) => state.reply);
  const [message, setMessage] = useState('');
  const canSend = busy === null && message.trim() !== '';
  async function send(event: FormEvent) {
    // Without this, the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // `message` keeps the text of the render in which it was sent, untrimmed, so it can be
    // compared with the field after the wait. If `ask` gives false, the text stays for another
    // try.
    if (!canSend || !(await desk.ask(message.trim()))) return;
    // The next wish may be typed by now.
    setMessage((typed) => (typed === message ? '' : typed));
  }
  return (
    <CloudPanelSection label={t('cloud.article.ask')}>
      <form onSubmit={(event) => void send(event)} className="flex gap-2">
        <TextField
          aria-label={t('cloud.article.askField')}
          placeholder={t('cloud.article.askPlaceholder')}
          maxLength={4000}
          value={message}
          onChange={setMessage}
          className="grow"
        />
        <IconButton
          type="submit"
          label={t('cloud.article.send')}
          icon={<ArrowUpIcon size={16} weight="bold" />}
          disabled={!canSend}
          className="bg-control"
        />
      </form>
      {reply && <CloudPanelHint>{reply}</CloudPanelHint>}
      <CloudPanelHint>{t('cloud.article.askHint')}</CloudPanelHint>
    </CloudPanelSection>
  );
}
