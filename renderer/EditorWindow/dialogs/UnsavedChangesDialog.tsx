/*
 * Puts a question with three answers, cancel, discard and save, and passes the chosen one to the
 * project lifecycle. The dialog doesn't close itself: it follows the flag in the project store.
 */
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { useProjectState } from '../document/EditorStoresProvider';
import { useProjectController } from '../editor/EditorProvider';

/** Stands before whatever would replace a document with unsaved changes. */
export function UnsavedChangesDialog() {
  const { t } = useI18n();
  const { resolveUnsavedChangesDialog: answer } = useProjectController().lifecycle;
  const open = useProjectState((state) => state.unsavedChangesDialogOpen);
  // The text comes from the store, so whoever opens the dialog can word the question for what is
  // about to happen.
  const question = useProjectState((state) => state.unsavedChangesDialogQuestion);
  // Closing the dialog without a button counts as cancel, so changes are discarded only by an
  // explicit choice.
  return (
    <Dialog
      open={open}
      onOpenChange={(isOpen) => !isOpen && answer('cancel')}
      title={t('editor.project.unsavedChangesTitle')}
      description={question}
      // As wide as its buttons, which take more room in some languages.
      className="min-w-min"
      footer={
        <>
          <Button variant="ghost" onClick={() => answer('cancel')}>
            {t('common.actions.cancel')}
          </Button>
          <Button onClick={() => answer('discard')}>{t('editor.project.discardChanges')}</Button>
          <Button variant="primary" onClick={() => answer('save')}>
            {t('editor.project.saveProject')}
          </Button>
        </>
      }
    />
  );
}
