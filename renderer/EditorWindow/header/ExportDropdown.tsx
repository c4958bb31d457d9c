import { ExportIcon } from '@phosphor-icons/react';
import { type ReactNode, useEffect, useRef } from 'react';
import { useShallow } from 'zustand/shallow';
import { assertNever } from '../../assertNever';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Popover } from '../../ui/Popover';
import { useEditorStores, useExportSessionState } from '../document/EditorStoresProvider';
import { useExportController } from '../editor/EditorProvider';
import { ExportSettingsPanel } from './ExportSettingsPanel';
import { CompletionView, IssueView, ProgressView } from './ExportViews';
import { selectProgress, useShown } from './useExport';

/**
 * How far the export is, also while its menu is closed. Nothing here may move by itself: without a
 * graphics card the window would take more processors than the export.
 */
function ExportRing() {
  const percent = useExportSessionState((state) => selectProgress(state)?.percentage ?? 0);
  return (
    <svg
      width={16}
      height={16}
      viewBox="0 0 16 16"
      fill="none"
      stroke="currentColor"
      strokeWidth="2"
      className="-rotate-90"
      aria-hidden="true"
    >
      <circle cx="8" cy="8" r="6.5" opacity="0.3" />
      <circle cx="8" cy="8" r="6.5" pathLength={100} strokeDasharray={`${percent} 100`} />
    </svg>
  );
}

/** Takes the focus when the state begins, because the button that had it has disappeared. */
function FocusedState({ role, children }: { role?: 'status' | 'alert'; children: ReactNode }) {
  const ref = useRef<HTMLDivElement>(null);
  useEffect(() => ref.current?.focus({ preventScroll: true }), []);
  return (
    <div ref={ref} role={role} tabIndex={-1} className="outline-none">
      {children}
    </div>
  );
}

function JobView() {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  // Leaves out the progress, which changes all the time.
  const job = useShown(
    useExportSessionState(useShallow(({ exportJob }) => ({ ...exportJob, progress: undefined }))),
  );
  switch (job.state) {
    case 'idle':
      return <ExportSettingsPanel />;
    case 'running':
      return (
        <FocusedState key="running">
          <ProgressView />
        </FocusedState>
      );
    case 'unsaved':
      return (
        <FocusedState key="unsaved" role="alert">
          <IssueView
            error={job.error}
            remedy={{
              explanation: job.pendingSave.fileName,
              label: t('editor.actions.saveAgain'),
              act: dialogActions.handleRetrySaveExport,
            }}
          />
        </FocusedState>
      );
    case 'withoutSound':
      return (
        <FocusedState key="withoutSound" role="alert">
          <IssueView
            error={job.error}
            details={job.details}
            remedy={{
              explanation: t('editor.exportStatus.withoutSound'),
              label: t('editor.actions.tryAgain'),
              act: dialogActions.handleRetrySound,
            }}
          />
        </FocusedState>
      );
    case 'failed':
      return (
        <FocusedState key="failed" role="alert">
          <IssueView error={job.error} details={job.details} />
        </FocusedState>
      );
    case 'saved':
      return (
        // The settings are shown again, because another export often follows: as a GIF, or with a
        // mistake corrected.
        <div key="saved" className="flex flex-col gap-4">
          <FocusedState role="status">
            <CompletionView path={job.path} />
          </FocusedState>
          <hr className="border-line" />
          <ExportSettingsPanel />
        </div>
      );
    default:
      return assertNever(job);
  }
}

/** The button that leads to a finished file, and what it opens. */
export function ExportDropdown() {
  const { t } = useI18n();
  const { setShowExportDropdown } = useEditorStores().exportSession.getState();
  const { dialogActions } = useExportController();
  const open = useExportSessionState((state) => state.showExportDropdown);
  const isExporting = useExportSessionState((state) => state.exportJob.state === 'running');
  return (
    <Popover
      open={open}
      onOpenChange={(isOpen) =>
        isOpen ? dialogActions.handleOpenExportDropdown() : setShowExportDropdown(false)
      }
      align="end"
      className="w-90 p-4"
      trigger={
        <Button variant="primary" icon={isExporting ? <ExportRing /> : <ExportIcon size={16} />}>
          {t('common.actions.export')}
        </Button>
      }
    >
      <JobView />
    </Popover>
  );
}
