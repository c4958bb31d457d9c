/*
 * Gathers the project dialogs in one component and connects the project browser to the editor.
 * Each dialog reads its own open flag from the stores, so they can all stay mounted and none needs
 * props from here.
 */
import ProjectBrowserDialog from '../../ProjectBrowserDialog/ProjectBrowserDialog';
import { useEditorStores, useProjectState } from '../document/EditorStoresProvider';
import { useProjectController } from '../editor/EditorProvider';
import { NativeCaptureUnavailableDialog } from './NativeCaptureUnavailableDialog';
import { SaveProjectDialog } from './SaveProjectDialog';
import { UnsavedChangesDialog } from './UnsavedChangesDialog';

function ProjectBrowser() {
  const { project, parts } = useEditorStores();
  const { openActions } = useProjectController();
  const open = useProjectState((state) => state.projectBrowserOpen);
  const entries = useProjectState((state) => state.projectLibraryEntries);
  const isOutOfReach = useProjectState((state) => state.areProjectsOutOfReach);
  // Only whether there is an error is selected, so a change from one message to another doesn't
  // redraw the browser.
  const hasError = useProjectState((state) => state.error !== null);
  const { projectBrowserTriggerRef, projectBrowserFallbackTriggerRef } = parts;
  // The panel is anchored to one of two buttons, whose refs are shared through `parts`. With an
  // error in the project store it takes the fallback button, otherwise the usual one.
  return (
    <ProjectBrowserDialog
      open={open}
      onOpenChange={project.getState().setProjectBrowserOpen}
      entries={entries}
      isOutOfReach={isOutOfReach}
      anchorRef={hasError ? projectBrowserFallbackTriggerRef : projectBrowserTriggerRef}
      // The error message stands above the button, so the panel opens below it.
      preferredDirection="down"
      onOpenProject={openActions.handleOpenProjectFromLibrary}
      onImportFile={openActions.handleImportMediaOrProject}
    />
  );
}

/** Everything that asks about the document as a file. */
export function ProjectDialogs() {
  return (
    <>
      <SaveProjectDialog />
      <UnsavedChangesDialog />
      <ProjectBrowser />
      <NativeCaptureUnavailableDialog />
    </>
  );
}
