/*
 * Shows the project's name as a button that turns into a text field when clicked. The project
 * store says which of the two is drawn and holds the draft and the saving flag, so the save
 * actions can end or continue the editing from outside. Submitting the form saves; Escape or
 * moving the focus elsewhere closes the editor, except while a save is running.
 */
import { type FocusEvent, type KeyboardEvent, useEffect } from 'react';
import { useI18n } from '../../locales/i18n';
import { Tooltip } from '../../ui/Tooltip';
import { useEditorStores, useProjectState } from '../document/EditorStoresProvider';
import { selectName } from '../document/lifecycle/projectNames';
import { getProjectDisplayName } from '../document/projectSnapshot';
import { useDocumentStatus, useProjectController } from '../editor/EditorProvider';

/**
 * Shared by the button and the form, so that the name keeps its height and padding when editing
 * begins. `relative` is needed by UnsavedDot, which is placed against this box.
 */
const frame =
  'relative flex h-7 max-w-full items-center rounded-control px-4 text-base font-medium';

/** Takes no room: the name would move with each edit, and back when it is saved. */
function UnsavedDot() {
  const isUnsaved = useDocumentStatus((status) => status.hasUnsavedChanges);
  return (
    isUnsaved && (
      <span data-unsaved className="absolute left-[5px] size-1.5 rounded-full bg-accent" />
    )
  );
}

/**
 * For display only: the draft in the field is the name without this ending.
 */
function Extension() {
  return <span className="font-normal text-faint">.quillary</span>;
}

function NameEditor() {
  const { t } = useI18n();
  const { project, parts } = useEditorStores();
  const { handleProjectNameSubmit, closeProjectNameEditor } = useProjectController().saveActions;
  const draft = useProjectState((state) => state.projectNameDraft);
  const isSaving = useProjectState((state) => state.isSavingProjectName);

  // The next key may come before the next picture.
  useEffect(() => selectName(parts.projectNameInputRef), [parts]);
  // Reads the flag from the store at the time of the event, as the value from the last draw may be
  // out of date. During a save the editor stays, so that the name can be corrected if saving
  // fails.
  const leave = () => {
    if (!project.getState().isSavingProjectName) closeProjectNameEditor();
  };
  // When the whole window loses the focus, blur fires although the field is still the document's
  // active element, and editing goes on.
  const leaveWithFocus = ({ currentTarget }: FocusEvent) => {
    // The user goes on typing here after a save, or a look at another window.
    if (document.activeElement !== currentTarget) leave();
  };
  const leaveOnEscape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    leave();
  };
  return (
    <form
      onSubmit={handleProjectNameSubmit}
      className={`${frame} bg-control shadow-[inset_0_0_0_1.5px_var(--focus)]`}
    >
      <UnsavedDot />
      <input
        ref={parts.projectNameInputRef}
        aria-label={t('editor.project.renameInput')}
        value={draft}
        // A disabled field would lose the focus to its neighbour.
        readOnly={isSaving}
        dir="auto"
        spellCheck={false}
        autoComplete="off"
        onChange={(event) => project.getState().setProjectNameDraft(event.target.value)}
        onKeyDown={leaveOnEscape}
        onBlur={leaveWithFocus}
        className="field-sizing-content max-w-[min(360px,0.4*var(--window-width))] min-w-[10ch] bg-transparent outline-none read-only:cursor-wait read-only:opacity-60"
      />
      <Extension />
    </form>
  );
}

/** The project's name, which can be changed in place. */
export function ProjectName() {
  const { t } = useI18n();
  const { project } = useEditorStores();
  const name = useProjectState(getProjectDisplayName);
  const isEditing = useProjectState((state) => state.isEditingProjectName);
  if (isEditing) return <NameEditor />;
  const label = t('editor.project.renameTitle');
  return (
    <Tooltip label={label} side="bottom">
      <button
        type="button"
        aria-label={`${label}: ${name}.quillary`}
        onClick={() => project.getState().setIsEditingProjectName(true)}
        className={`${frame} transition-colors hover:bg-control-hover`}
      >
        <UnsavedDot />
        <span className="truncate">{name}</span>
        <Extension />
      </button>
    </Tooltip>
  );
}
