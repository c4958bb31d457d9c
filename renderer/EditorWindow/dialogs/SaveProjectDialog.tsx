/*
 * Asks for a project name and hands it to the save action. The draft, the open flag and the busy
 * flag live in the project store, while the controller does the saving and receives the answer
 * when the user backs out.
 */
import { useId } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Dialog } from '../../ui/Dialog';
import { TextField } from '../../ui/TextField';
import { useEditorStores, useProjectState } from '../document/EditorStoresProvider';
import { useProjectController } from '../editor/EditorProvider';

/** Names a project that has no file yet. */
export function SaveProjectDialog() {
  const { t } = useI18n();
  const { project, parts } = useEditorStores();
  const { lifecycle, saveActions } = useProjectController();
  const open = useProjectState((state) => state.projectSaveDialogOpen);
  const name = useProjectState((state) => state.projectSaveDialogDraft);
  const isSaving = useProjectState((state) => state.isSavingProjectDialog);
  // The submit button stands in the footer, outside the form, and reaches it through this id.
  // Enter in the field and a click on the button thus run the same submit handler.
  const formId = useId();

  const dismiss = () => {
    // The flag is read from the store at the moment of the call, not from the last drawing. While
    // a save runs, closing is ignored; otherwise the dialog is answered with false.
    if (!project.getState().isSavingProjectDialog) lifecycle.resolveProjectSaveDialog(false);
  };
  // Cancel is disabled during a save, but the dialog can also ask to close by itself, so both ways
  // go through `dismiss`.
  return (
    <Dialog
      open={open}
      onOpenChange={(isOpen) => !isOpen && dismiss()}
      title={t('editor.project.saveTitle')}
      description={t('editor.project.saveDescription')}
      footer={
        <>
          <Button variant="ghost" disabled={isSaving} onClick={dismiss}>
            {t('common.actions.cancel')}
          </Button>
          <Button type="submit" form={formId} variant="primary" busy={isSaving}>
            {isSaving ? t('editor.project.saving') : t('common.actions.save')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={saveActions.handleProjectSaveDialogSubmit}>
        <div className="flex items-end gap-2">
          <TextField
            ref={parts.projectSaveDialogInputRef}
            label={t('editor.project.saveNameLabel')}
            value={name}
            onChange={project.getState().setProjectSaveDialogDraft}
            // A disabled field would lose the focus.
            readOnly={isSaving}
            className="grow"
          />
          <span className="pb-1.5 text-base text-faint">.quillary</span>
        </div>
      </form>
    </Dialog>
  );
}
