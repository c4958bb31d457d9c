/*
 * Shows a button that opens a small dialog, from which the help page is opened outside the editor
 * through the bridge. Whether the dialog is open is local state, and it stays open after the page
 * was asked for. A failure ends in a toast.
 */
import { ArrowUpRightIcon, ChatCircleDotsIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { getBridge } from '../../../bridge/page';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { IconButton } from '../../ui/IconButton';
import { toast } from '../../ui/toasts';
import { describeError } from '../document/describeError';

/** Leads to the page where users can write to the makers of the program. */
export function FeedbackDialog({ helpPage }: { helpPage: string }) {
  const { t } = useI18n();
  const [open, setOpen] = useState(false);
  const openHelpPage = async () => {
    try {
      // Failure comes in two ways: an answer without success, or a rejected call, which the catch
      // below handles. An empty error text also falls back to the translated message, because of
      // || instead of ??.
      const { success, error } = await getBridge().openExternalUrl(helpPage);
      if (!success) toast.error(error || t('editor.feedback.openFailed'));
    } catch (error) {
      toast.error(`${t('editor.feedback.openFailed')} ${describeError(error)}`);
    }
  };
  return (
    <>
      <IconButton
        label={t('editor.feedback.trigger')}
        icon={<ChatCircleDotsIcon size={18} />}
        tooltipSide="bottom"
        onClick={() => setOpen(true)}
      />
      <Dialog
        open={open}
        onOpenChange={setOpen}
        title={
          <span className="flex items-center gap-2">
            <ChatCircleDotsIcon size={20} />
            {t('editor.feedback.title')}
          </span>
        }
        description={t('editor.feedback.description')}
        closeLabel={t('common.actions.close')}
      >
        <Button size="lg" className="w-full" onClick={openHelpPage}>
          {t('editor.feedback.reportIssue')}
          <ArrowUpRightIcon size={16} />
        </Button>
      </Dialog>
    </>
  );
}
