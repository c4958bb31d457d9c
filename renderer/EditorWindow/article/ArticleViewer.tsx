import { PencilSimpleIcon, XIcon } from '@phosphor-icons/react';
import { Dialog as Primitive } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { useStore } from 'zustand';
import type { InstructionArticle } from '../../../bridge/records/cloudDocuments';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { leaveFocusToOthers } from '../../ui/floating';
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
  const busy = useStore(desk.state, (state) => state.busy);
  const [isEditing, setEditing] = useState(false);
  const isSaving = busy === 'saving';
  const title = article.title || t('settings.sections.article');

  async function close() {
    onClose();
    if (await desk.save()) setEditing(false);
  }
  async function finishEditing() {
    if (await desk.save()) setEditing(false);
  }
  return (
    <Primitive.Root open={isOpen} onOpenChange={(open) => !open && void close()}>
      <Primitive.Portal>
        <Primitive.Overlay className="fixed inset-0 z-40 grid place-items-center bg-black/55 data-[state=closed]:animate-fade-out data-[state=open]:animate-fade-in">
          <Primitive.Content
            data-modal=""
            aria-describedby={undefined}
            onCloseAutoFocus={leaveFocusToOthers}
            className="flex h-[calc(0.92*var(--window-height))] w-[calc(0.96*var(--window-width))] max-w-6xl flex-col overflow-hidden rounded-dialog bg-panel shadow-dialog outline-none data-[state=closed]:animate-pop-out data-[state=open]:animate-pop-in"
          >
            <header className="flex shrink-0 items-center gap-2 border-b border-line py-3 pr-3 pl-5">
              <div className="min-w-0 grow">
                <Primitive.Title className="truncate text-base font-semibold">
                  {title}
                </Primitive.Title>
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
          </Primitive.Content>
        </Primitive.Overlay>
      </Primitive.Portal>
    </Primitive.Root>
  );
}
