import { ArrowUUpLeftIcon, ArrowUUpRightIcon, FolderOpenIcon } from '@phosphor-icons/react';
import { useI18n } from '../../locales/i18n';
import { classNames } from '../../ui/classNames';
import { IconButton } from '../../ui/IconButton';
import {
  useEditorStores,
  useEditorUiState,
  useProjectState,
} from '../document/EditorStoresProvider';
import { useEditorHistory, useProjectController } from '../editor/EditorProvider';
import { ExportDropdown } from './ExportDropdown';
import { FeedbackDialog } from './FeedbackDialog';
import { PresetsPopover } from './PresetsPopover';
import { ProjectName } from './ProjectName';

/** Where users of this build can write to; found when it is built. */
declare const helpPageOfBuild: string | null;

function DocumentControls() {
  const { t } = useI18n();
  const { projectBrowserTriggerRef } = useEditorStores().parts;
  const { handleOpenProjectBrowser } = useProjectController().openActions;
  const { canUndo, canRedo, handleUndo, handleRedo } = useEditorHistory();
  // On macOS the window's own buttons stand in the bar.
  const hasWindowButtons = useEditorUiState((state) => state.appPlatform === 'darwin');
  return (
    <div className={classNames('flex items-center gap-1', hasWindowButtons && 'pl-[76px]')}>
      <IconButton
        ref={projectBrowserTriggerRef}
        label={t('editor.project.projects')}
        icon={<FolderOpenIcon size={18} />}
        tooltipSide="bottom"
        onClick={handleOpenProjectBrowser}
      />
      {helpPageOfBuild && <FeedbackDialog helpPage={helpPageOfBuild} />}
      <span className="mx-1 h-4 w-px bg-line" />
      <IconButton
        label={t('common.actions.undo')}
        icon={<ArrowUUpLeftIcon size={18} />}
        tooltipSide="bottom"
        disabled={!canUndo}
        onClick={handleUndo}
      />
      <IconButton
        label={t('common.actions.redo')}
        icon={<ArrowUUpRightIcon size={18} />}
        tooltipSide="bottom"
        disabled={!canRedo}
        onClick={handleRedo}
      />
    </div>
  );
}

/** The bar across the top: the document, its name, its look and its export. */
export function EditorHeader() {
  const isOpen = useProjectState((state) => state.videoPath !== null);
  return (
    <header className="relative grid h-11 shrink-0 grid-cols-[minmax(max-content,1fr)_minmax(0,auto)_minmax(max-content,1fr)] items-center gap-4 border-b border-line px-2">
      {/* Behind the controls, so that only the empty parts of the bar move the window. */}
      <div data-window-drag className="absolute inset-0" />
      <div className="relative justify-self-start">
        <DocumentControls />
      </div>
      <div className="relative min-w-0">{isOpen && <ProjectName />}</div>
      <div className="relative flex items-center gap-2 justify-self-end">
        <PresetsPopover />
        <ExportDropdown />
      </div>
    </header>
  );
}
