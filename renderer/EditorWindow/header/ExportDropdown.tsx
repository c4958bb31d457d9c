import { CheckCircleIcon, ExportIcon, WarningCircleIcon } from '@phosphor-icons/react';
import { memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/shallow';
import { assertNever } from '../../assertNever';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { Popover } from '../../ui/Popover';
import { ProgressBar } from '../../ui/ProgressBar';
import { useEditorStores, useExportSessionState } from '../document/EditorStoresProvider';
import type { ExportSessionValues } from '../document/exportStores';
import { useExportController } from '../editor/EditorProvider';
import type { ExportStatus } from '../exportSession/exportStatus';
import { ExportSettingsPanel } from './ExportSettingsPanel';
import { useExportStatus } from './useExport';
import { useExportTips } from './useExportTips';

/** How much of the bar is filled, in percent; null while the progress isn't known. */
function getBarPercent(
  status: Pick<
    ExportStatus,
    | 'isExportPreparing'
    | 'isExportSaving'
    | 'isExportFinalSaveIndeterminate'
    | 'isRenderingAudio'
    | 'exportFinalizingProgress'
  >,
  progress: ExportProgress | null,
): number | null {
  if (status.isExportPreparing || status.isExportSaving || status.isExportFinalSaveIndeterminate) {
    return null;
  }
  const percent = status.isRenderingAudio
    ? 100 * (progress?.audioProgress ?? 0)
    : (status.exportFinalizingProgress ?? progress?.percentage ?? 8);
  return Math.min(percent, 100);
}

const selectProgress = ({ exportJob }: ExportSessionValues) =>
  exportJob.state === 'running' ? exportJob.progress : null;

function View({ title, icon, children }: { title: string; icon?: ReactNode; children: ReactNode }) {
  return (
    <div className="flex flex-col gap-3">
      <h2 className="flex items-center gap-2 text-lg font-semibold">
        {icon}
        {title}
      </h2>
      {children}
    </div>
  );
}

function ProgressView() {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  const progress = useExportSessionState(selectProgress);
  const status = useExportStatus();
  const tip = useExportTips(status.isVuvavedarExportInProgress);
  const title = t('editor.exportStatus.exporting');
  const detail = status.isRenderingAudio
    ? t('editor.export.processingAudioEdits')
    : [status.exportRenderSpeedLabel, status.timeLeftLabel].filter(Boolean).join(' · ');
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-start justify-between gap-4">
        <div>
          <h2 className="text-lg font-semibold">{title}</h2>
          <p className="text-base text-muted">{t('editor.exportStatus.renderingFile')}</p>
        </div>
        <Button onClick={dialogActions.handleCancelExport}>{t('common.actions.cancel')}</Button>
      </div>
      <ProgressBar label={title} value={getBarPercent(status, progress)} />
      <div className="flex flex-col gap-1 text-sm tabular-nums">
        <p className="flex justify-between gap-4">
          <span className="font-medium">{status.exportPercentLabel}</span>
          <span className="text-right text-muted">{detail}</span>
        </p>
        {status.nativeSkipLabel && <p className="text-warning">{status.nativeSkipLabel}</p>}
      </div>
      {tip && (
        <p key={tip} className="animate-fade-in border-t border-line pt-3 text-sm text-muted">
          {tip}
        </p>
      )}
    </div>
  );
}

/** Copies the technical reason of a failure, for a bug report. */
function CopyDetails({ details }: { details: string }) {
  const { t } = useI18n();
  const [isCopied, setIsCopied] = useState(false);
  return (
    <Button
      variant="ghost"
      size="sm"
      className="self-start"
      onClick={async () => {
        await navigator.clipboard.writeText(details);
        setIsCopied(true);
      }}
    >
      <span aria-live="polite">
        {isCopied ? t('editor.actions.copied') : t('editor.actions.copyDetails')}
      </span>
    </Button>
  );
}

/** A failure, with the button that can still help. Closing the message gives up the export. */
function IssueView({
  error,
  details,
  remedy,
}: {
  error: string;
  details?: string;
  remedy?: { explanation?: string; label: string; act(): void };
}) {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  return (
    <View
      title={t('editor.exportStatus.issue')}
      icon={<WarningCircleIcon size={20} weight="fill" className="text-danger" />}
    >
      {remedy?.explanation && <p className="text-base">{remedy.explanation}</p>}
      <p className="max-h-60 overflow-y-auto text-base break-words whitespace-pre-line text-muted select-text">
        {error}
      </p>
      {details && <CopyDetails details={details} />}
      <div className="mt-1 flex gap-2 *:flex-1">
        <Button onClick={dialogActions.handleExportDropdownClose}>
          {remedy?.explanation ? t('common.actions.cancel') : t('common.actions.close')}
        </Button>
        {remedy && (
          <Button variant="primary" onClick={remedy.act}>
            {remedy.label}
          </Button>
        )}
      </div>
    </View>
  );
}

function CompletionView({ path }: { path: string }) {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  const fileName = path.split(/[\\/]/).at(-1);
  return (
    <View
      title={t('editor.exportStatus.complete')}
      icon={<CheckCircleIcon size={20} weight="fill" className="text-success" />}
    >
      <div>
        <p className="text-base text-muted">{t('editor.exportStatus.savedSuccessfully')}</p>
        <p className="mt-0.5 truncate text-base font-medium" title={path}>
          {fileName}
        </p>
      </div>
      <div className="mt-1 flex gap-2 *:flex-1">
        <Button onClick={dialogActions.revealExportedFile}>
          {t('editor.actions.showInFolder')}
        </Button>
        <Button onClick={dialogActions.handleExportDropdownClose}>
          {t('common.actions.done')}
        </Button>
      </div>
    </View>
  );
}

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
  const job = useExportSessionState(
    useShallow(({ exportJob }) => ({ ...exportJob, progress: undefined })),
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
        // The next export is a click away: the same film as a GIF, or with a mistake mended.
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

/** While the menu fades out it keeps what it showed: its next view has another size. */
const HeldWhileClosing = memo(
  ({ children }: { isClosing: boolean; children: ReactNode }) => children,
  (_, next) => next.isClosing,
);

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
      <HeldWhileClosing isClosing={!open}>
        <JobView />
      </HeldWhileClosing>
    </Popover>
  );
}
