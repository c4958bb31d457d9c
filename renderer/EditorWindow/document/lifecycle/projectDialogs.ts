/*
 * Turns two dialogs that are drawn from store state into promises that callers can await. Opening
 * one registers a question and sets the store fields that show it; the matching resolve method
 * hides it and settles the promise. The two questions are independent, so both can be waiting at
 * once.
 */
import type { StoreApi } from 'zustand/vanilla';
import type { ProjectState } from '../projectStore';

type UnsavedChangesChoice = 'save' | 'discard' | 'cancel';

/** Asks one question at a time. Asking again dismisses the old question. */
function createQuestion<Answer>(dismissed: Answer) {
  // Null while nobody is waiting, so an answer without an open question, or a second answer, has
  // no effect.
  let settle: ((answer: Answer) => void) | null = null;
  const answer = (value: Answer) => {
    settle?.(value);
    settle = null;
  };
  return {
    answer,
    ask(): Promise<Answer> {
      // Without this the earlier caller would wait forever. A second save dialog settles the first
      // with false, a second unsaved changes dialog with 'cancel'.
      answer(dismissed);
      return new Promise((resolve) => {
        settle = resolve;
      });
    },
  };
}

export interface ProjectDialogs {
  /** Resolves to whether the dialog saved the project. */
  openProjectSaveDialog(name: string): Promise<boolean>;
  resolveProjectSaveDialog(wasSaved: boolean): void;
  /** The question is a whole sentence, such as "Save your current project before …?". */
  openUnsavedChangesDialog(question: string): Promise<UnsavedChangesChoice>;
  resolveUnsavedChangesDialog(choice: UnsavedChangesChoice): void;
}

export function createProjectDialogs(project: StoreApi<ProjectState>): ProjectDialogs {
  const saving = createQuestion(false);
  const unsavedChanges = createQuestion<UnsavedChangesChoice>('cancel');
  return {
    openProjectSaveDialog(name) {
      // Asked before the store changes, because store listeners run at once and one that answers
      // straight away must find the question registered.
      const answer = saving.ask();
      project.setState({ projectSaveDialogDraft: name, projectSaveDialogOpen: true });
      return answer;
    },
    resolveProjectSaveDialog(wasSaved) {
      // The saving flag is reset along with the dialog, whatever the outcome, so the next one
      // doesn't open as busy.
      project.setState({ projectSaveDialogOpen: false, isSavingProjectDialog: false });
      saving.answer(wasSaved);
    },
    openUnsavedChangesDialog(question) {
      const answer = unsavedChanges.ask();
      project.setState({
        unsavedChangesDialogQuestion: question,
        unsavedChangesDialogOpen: true,
      });
      return answer;
    },
    resolveUnsavedChangesDialog(choice) {
      project.setState({ unsavedChangesDialogOpen: false });
      unsavedChanges.answer(choice);
    },
  };
}
