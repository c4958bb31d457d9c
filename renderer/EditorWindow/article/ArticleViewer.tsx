/*
 * Shows the article in a dialog, with the tools in a header and the page below, which scrolls. The
 * caller decides whether the dialog is open, while edit mode is kept here and outlasts a closing.
 * What is typed goes to the desk at once through `desk.change`; finishing and closing then both
 * ask the desk to save it.
 */
import { PencilSimpleIcon, XIcon } from '@phosphor-icons/react';
import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import type { InstructionArticle } from '../../../bridge/records/cloudDocuments';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { DialogFrame, DialogTitle } from '../../ui/Dialog';
import { IconButton } from '../../ui/IconButton';
import { ScrollArea } from '../../ui/ScrollArea';
import { ArticleView } from './ArticleView';
import type { ArticleDesk } from './createArticleDesk';

/** Shows the article nearly as large as the window, to read it and to write in it. */
export function ArticleViewer({
  desk,
  article,
  isOpen,
  onClose,
  downloadControls,
}: {
  desk: ArticleDesk;
  article: InstructionArticle;
  isOpen: boolean;
  onClose(): void;
  downloadControls: ReactNode;
}) {
  const { t } = useI18n();
  // Any work of the desk disables the button that ends editing, but an export doesn't lock the
  // fields: it makes a file and brings no new text for the article.
  const busy = useStore(desk.state, (state) => state.busy);
  const [isEditing, setEditing] = useState(false);
  const isSaving = busy === 'saving';
  const title = article.title || t('settings.sections.article');

  // Closes first and saves afterwards, so the dialog doesn't wait for the service. If `save` gives
  // false, edit mode stays on, and opening the dialog again leads back to the fields.
  async function close() {
    onClose();
    if (await desk.save()) setEditing(false);
  }
  // Stays in edit mode unless `save` gives true, so that the user can go on or try again.
  async function finishEditing() {
    if (await desk.save()) setEditing(false);
  }
  return (
    <DialogFrame
      open={isOpen}
      onOpenChange={(open) => !open && void close()}
      hasDescription={false}
      className="flex h-[calc(0.92*var(--window-height))] w-[min(72rem,0.96*var(--window-width))] flex-col overflow-hidden"
    >
      <header className="flex shrink-0 items-center gap-2 border-b border-line py-3 pr-3 pl-5">
        <div className="min-w-0 grow">
          <DialogTitle className="truncate text-base font-semibold">{title}</DialogTitle>
          <p className="text-sm text-muted">
            {isEditing
              ? t('cloud.article.editing')
              : t('cloud.article.steps', { count: article.segments?.length ?? 0 })}
          </p>
        </div>
        {isEditing ? (
          <Button
            variant="primary"
            busy={isSaving}
            disabled={busy !== null}
            onClick={() => void finishEditing()}
          >
            {isSaving ? t('cloud.article.saving') : t('common.actions.done')}
          </Button>
        ) : (
          <Button icon={<PencilSimpleIcon size={16} />} onClick={() => setEditing(true)}>
            {t('cloud.article.edit')}
          </Button>
        )}
        {downloadControls}
        <IconButton
          label={t('common.actions.close')}
          icon={<XIcon size={16} />}
          onClick={() => void close()}
        />
      </header>
      <ScrollArea className="grow">
        <div className="p-6">
          <ArticleView
            article={article}
            editable={isEditing}
            isLocked={busy !== null && busy !== 'exporting'}
            onChange={desk.change}
          />
        </div>
      </ScrollArea>
    </DialogFrame>
  );
}
