/*
 * Draws what the export menu shows during and after an export: the progress with a way to cancel,
 * a failure with an optional remedy, or the finished file. Status and progress are read from the
 * export session, turned into labels by useExportStatus, and passed through useShown, which holds
 * the last values while the menu fades out. Without that, the text would jump when the job's state
 * changes on closing. The buttons hand their work to the dialog actions of the export controller.
 */
import { CheckCircleIcon, WarningCircleIcon } from '@phosphor-icons/react';
import { type ReactNode, useState } from 'react';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import { useI18n } from '../../locales/i18n';
import { getFileName } from '../../project/fileNames';
import { Button } from '../../ui/Button';
import { ProgressBar } from '../../ui/ProgressBar';
import { useExportSessionState } from '../document/EditorStoresProvider';
import { useExportController } from '../editor/EditorProvider';
import type { ExportStatus } from '../exportSession/exportStatus';
import { selectProgress, useExportStatus, useShown } from './useExport';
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
  // These phases have no number to show, so they come before any calculation. The null is passed
  // to ProgressBar as its value.
  if (status.isExportPreparing || status.isExportSaving || status.isExportFinalSaveIndeterminate) {
    return null;
  }
  // Audio comes first: while it is rendered, neither the finalizing progress nor the percentage
  // counts. audioProgress is a fraction, so 0.4 gives 40, while the other two are percentages
  // already. Before the first report of progress the bar stands at 8, but at 0 in the audio phase.
  const percent = status.isRenderingAudio
    ? 100 * (progress?.audioProgress ?? 0)
    : (status.exportFinalizingProgress ?? progress?.percentage ?? 8);
  // Caps the top end only: 104 becomes 100, and a value below zero would pass unchanged.
  return Math.min(percent, 100);
}

/**
 * The frame shared by the failure and the finished export. ProgressView builds its own, because
 * its heading shares a row with the cancel button.
 */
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

/** Which parts of the machine and of the program did the work. */
function RouteLine() {
  const { t } = useI18n();
  // An empty or absent label draws no line at all, so the views can include this component without
  // asking first.
  const { runtimeLabel: route } = useShown(useExportStatus());
  return (
    route && (
      <p className="text-sm break-words text-muted">{t('editor.exportStatus.path', { route })}</p>
    )
  );
}

export function ProgressView() {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  // selectProgress gives null as soon as the job stops running. useShown keeps the last progress
  // when the menu is closed in the same step, so the bar does not fall back to its starting value
  // while fading out.
  const progress = useShown(useExportSessionState(selectProgress));
  const status = useShown(useExportStatus());
  // The tip also serves as the key of its paragraph: a new text mounts a new element, and so the
  // fade-in plays for each tip.
  const tip = useExportTips(status.isVuvavedarExportInProgress);
  const title = t('editor.exportStatus.exporting');
  // Empty labels are dropped before joining, so that no separator stands alone: with a speed but
  // no time left, only the speed is shown.
  const detail = status.isRenderingAudio
    ? t('editor.export.processingAudioEdits')
    : [status.exportRenderSpeedLabel, status.timeLeftLabel].filter(Boolean).join(' · ');
  return (
    <div className="flex flex-col gap-3">
      <div className="flex items-start justify-between gap-4">
        <div>
          <h2 className="text-lg font-semibold">{title}</h2>
          <p className="text-base text-muted">{t('editor.exportStatus.renderingFile')}</p>
          {tip && (
            <p key={tip} className="mt-1 animate-fade-in text-sm text-pretty text-muted">
              {tip}
            </p>
          )}
        </div>
        <Button onClick={dialogActions.handleCancelExport}>{t('common.actions.cancel')}</Button>
      </div>
      <ProgressBar label={title} value={getBarPercent(status, progress)} />
      <div className="flex flex-col gap-1 text-sm tabular-nums">
        <p className="flex justify-between gap-4">
          <span className="font-medium">{status.exportPercentLabel}</span>
          <span className="text-right text-muted">{detail}</span>
        </p>
        <RouteLine />
        {status.nativeSkipLabel && <p className="text-warning">{status.nativeSkipLabel}</p>}
      </div>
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
        // The label changes only after the clipboard has taken the text; if the write is rejected,
        // the next line does not run. Once set, "copied" stays until the component is mounted
        // anew.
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
export function IssueView({
  error,
  details,
  remedy,
}: {
  error: string;
  /**
   * Technical text that is not drawn: it only goes to the clipboard. Without it, or when it is
   * empty, the copy button is left out.
   */
  details?: string;
  /**
   * Without a remedy, closing is the only button in the bottom row. With one, its act() runs on
   * the primary button, and nothing here closes the menu afterwards.
   */
  remedy?: { explanation?: string; label: string; act(): void };
}) {
  const { t } = useI18n();
  const { dialogActions } = useExportController();
  return (
    <View
      title={t('editor.exportStatus.issue')}
      icon={<WarningCircleIcon size={20} weight="fill" className="text-danger" />}
    >
      <RouteLine />
      {remedy?.explanation && <p className="text-base break-words">{remedy.explanation}</p>}
      <p className="max-h-60 overflow-y-auto text-base break-words whitespace-pre-line text-muted select-text">
        {error}
      </p>
      {details && <CopyDetails details={details} />}
      <div className="mt-1 flex gap-2 *:flex-1">
        <Button onClick={dialogActions.handleExportDropdownClose}>
          {t('common.actions.close')}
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

export function CompletionView({ path }: { path: string }) {
  const { t } = useI18n();
  // Both buttons act through the controller. Showing the file gets no path from here, so `path`
  // serves just for the name on the page and the full text in its title.
  const { dialogActions } = useExportController();
  return (
    <View
      title={t('editor.exportStatus.complete')}
      icon={<CheckCircleIcon size={20} weight="fill" className="text-success" />}
    >
      <div>
        <p className="text-base text-muted">{t('editor.exportStatus.savedSuccessfully')}</p>
        <RouteLine />
        <p className="mt-0.5 truncate text-base font-medium" title={path}>
          {getFileName(path)}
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
