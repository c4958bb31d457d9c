/*
 * Handles the two forms that name a project: the save dialog and the name field. Both trim the
 * draft held in the project store, raise a busy flag while the saver writes, and on failure select
 * the text for another try. They part on an empty name, which is an error in the dialog but a
 * cancel in the field, and on the save mode.
 */
import { say } from '../../../locales/say';
import type { DocumentContext } from '../documentContext';
import type { Cell } from '../valueStore';
import type { ProjectDialogs } from './projectDialogs';
import type { DocumentSaver } from './saveDocument';

interface SubmittedForm {
  preventDefault(): void;
}

export interface ProjectNameActions {
  handleProjectSaveDialogSubmit(form?: SubmittedForm): Promise<void>;
  handleProjectNameSubmit(form?: SubmittedForm): Promise<void>;
  /** Puts the shown name back. */
  closeProjectNameEditor(): void;
}

/** What is typed next is the name. */
export function selectName({ current: field }: Cell<HTMLInputElement | null>): void {
  field?.focus();
  field?.select();
}

export function createProjectNameActions(
  { stores: { project, parts }, notify }: Pick<DocumentContext, 'stores' | 'notify'>,
  dialogs: ProjectDialogs,
  saver: DocumentSaver,
  getDisplayName: () => string,
): ProjectNameActions {
  const closeProjectNameEditor = () =>
    project.setState({ projectNameDraft: getDisplayName(), isEditingProjectName: false });
  return {
    closeProjectNameEditor,
    async handleProjectSaveDialogSubmit(form) {
      form?.preventDefault();
      const field = parts.projectSaveDialogInputRef;
      const name = project.getState().projectSaveDialogDraft.trim();
      if (!name) {
        notify.error(say('editor.messages.nameRequired'));
        field.current?.focus();
        return;
      }
      project.setState({ isSavingProjectDialog: true });
      // The save that opened this dialog holds the saver's queue until the dialog is resolved.
      // "copy" runs outside that queue; a queued save would wait for itself.
      const wasSaved = await saver.saveNamedProject(name, 'copy');
      project.setState({ isSavingProjectDialog: false });
      if (wasSaved) dialogs.resolveProjectSaveDialog(true);
      else selectName(field);
    },
    async handleProjectNameSubmit(form) {
      form?.preventDefault();
      // A second submit during the write would queue the same rename again.
      if (project.getState().isSavingProjectName) return;
      const name = project.getState().projectNameDraft.trim();
      if (!name) {
        closeProjectNameEditor();
        return;
      }
      project.setState({ isSavingProjectName: true });
      const wasSaved = await saver.saveNamedProject(name, 'rename');
      project.setState({ isSavingProjectName: false });
      // After a failure the field stays open with the typed name.
      if (wasSaved) project.setState({ isEditingProjectName: false });
      else selectName(parts.projectNameInputRef);
    },
  };
}
