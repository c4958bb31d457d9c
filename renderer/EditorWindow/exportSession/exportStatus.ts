/*
 * Turns the state of an export job into the flags and texts that the export menu shows. It is a
 * pure calculation: the job's progress is sorted into steps (preparing, drawing, finalizing,
 * saving), and the labels are then derived from those steps. Finalizing is split further for
 * modern MP4 exports, where audio rendering and muxing have texts of their own. The translate
 * function is passed in, and nothing is kept between calls.
 */
import type { ExportProgress, ExportRoute } from '../../export/progress/ExportProgress';
import type { PipelineModel } from '../../export/types';
import { formatClock } from '../../locales/formatClock';
import type { MessageKeyUnder, Translate } from '../../locales/i18n';
import { sayNumber } from '../../locales/say';
import { clamp } from '../../project/clamp';
import type { ExportSettings } from '../../project/editFields';
import type { ExportJob } from '../document/exportStores';

/** What the export menu shows of a running export. */
export interface ExportStatus {
  isExportSaving: boolean;
  isExportPreparing: boolean;
  isExportFinalizing: boolean;
  isRenderingAudio: boolean;
  /** 0 to 100 while finalizing, else null; the next one is rounded. */
  exportFinalizingProgress: number | null;
  exportFinalizingPercent: number | null;
  isExportMuxingAndSaving: boolean;
  /** The last step has no known progress. */
  isExportFinalSaveIndeterminate: boolean;
  /**
   * This flag and the next one are both false for a GIF, whatever its pipeline setting.
   */
  isVuvavedarExportInProgress: boolean;
  isLegacyExportInProgress: boolean;
  renderSpeedFps: string | null;
  /** What does the work, or has done it. */
  runtimeLabel: string | null;
  /**
   * Empty, not null, when there is no reason to show.
   */
  nativeSkipReasons: readonly string[];
  nativeSkipLabel: string | null;
  exportRenderSpeedLabel: string | null;
  timeLeftLabel: string | null;
  /**
   * Filled even when no export runs; it then holds the preparing text, so the job's state has to
   * be checked first.
   */
  exportPercentLabel: string;
}

const RENDERER_NAMES = { webgpu: 'WebGPU', webgl: 'WebGL', canvas: 'Canvas' };
const ENCODER_NAMES = { ffmpeg: 'Vazeza', webcodecs: 'WebCodecs' };

function describeRoute({ renderBackend, encodeBackend, encoderName }: ExportRoute): string | null {
  const names = [
    renderBackend && RENDERER_NAMES[renderBackend],
    encodeBackend && ENCODER_NAMES[encodeBackend],
  ].filter(Boolean);
  // With neither backend known, the encoder's name stands alone, without brackets. With both, the
  // result reads like "WebGL + Vazeza (x264)".
  if (names.length === 0) return encoderName ?? null;
  return names.join(' + ') + (encoderName ? ` (${encoderName})` : '');
}

/**
 * Names only the first reason and counts the others: three reasons give the first one and a count
 * of 2.
 */
function describeSkip([reason, ...others]: readonly string[], t: Translate): string | null {
  if (reason === undefined) return null;
  return others.length > 0
    ? t('editor.exportStatus.nativeSkippedMore', { reason, count: others.length })
    : t('editor.exportStatus.nativeSkipped', { reason });
}

function getFinalizingProgress({ renderProgress, percentage }: ExportProgress): number {
  // The overall percentage stands in until the finalizing step reports its own progress. NaN and
  // infinite values become 0, and the rest is kept within 0 to 100, so that a bar can use it
  // directly.
  const progress = renderProgress ?? percentage;
  return Number.isFinite(progress) ? clamp(progress, 0, 100) : 0;
}

function describeStep(
  progress: ExportProgress | null,
  status: Pick<
    ExportStatus,
    | 'isExportPreparing'
    | 'isExportSaving'
    | 'isRenderingAudio'
    | 'isExportMuxingAndSaving'
    | 'isExportFinalSaveIndeterminate'
    | 'exportFinalizingPercent'
  >,
  t: Translate,
): string {
  const say = (key: MessageKeyUnder<'editor.exportStatus'>, percent?: number) =>
    t(`editor.exportStatus.${key}`, percent === undefined ? undefined : { percent });
  // The order of these checks matters. Audio and the indeterminate step also have a finalizing
  // percent, so they must be tested before the general percent text, which would otherwise hide
  // them.
  if (!progress || status.isExportPreparing) return say('preparing');
  if (status.isExportSaving) return say('saving');
  if (status.isRenderingAudio) {
    // Audio progress is a fraction, unlike the other values: 0.336 is shown as 34.
    const percent = Math.round(100 * (progress.audioProgress ?? 0));
    return say('renderingAudio', percent);
  }
  if (status.isExportFinalSaveIndeterminate) {
    return say('muxingAndSaving');
  }
  if (status.exportFinalizingPercent !== null) {
    return status.isExportMuxingAndSaving
      ? say('muxingAndSavingPercent', status.exportFinalizingPercent)
      : say('finalizingPercent', status.exportFinalizingPercent);
  }
  return say('completePercent', Math.round(progress.percentage));
}

export function getExportStatus(
  job: ExportJob,
  {
    exportFormat,
    exportPipelineModel,
  }: Pick<ExportSettings, 'exportFormat'> & { exportPipelineModel: PipelineModel },
  t: Translate,
): ExportStatus {
  const isExporting = job.state === 'running';
  const progress = isExporting ? job.progress : null;
  // A finished job carries its route itself, while a running one has the same fields in its
  // progress. This keeps the runtime label visible after the export has ended.
  const route = 'route' in job ? job.route : progress;
  const { phase } = progress ?? {};
  const isModernVideo = exportFormat === 'mp4' && exportPipelineModel === 'modern';
  const isExportFinalizing = phase === 'finalizing';
  // The mere presence of audio progress marks the audio step, so a value of 0 counts as well.
  const isRenderingAudio = isExportFinalizing && progress?.audioProgress !== undefined;
  const exportFinalizingProgress =
    progress && isExportFinalizing ? getFinalizingProgress(progress) : null;
  const exportFinalizingPercent =
    exportFinalizingProgress === null ? null : Math.round(exportFinalizingProgress);
  const isExportMuxingAndSaving = isExportFinalizing && isModernVideo && !isRenderingAudio;
  // The limit of 98 is compared with the rounded percent, so 97.5 already counts as indeterminate.
  // While audio is rendered the muxing flag is false, and a percent of 99 can't hide the audio's
  // own number.
  const steps = {
    isExportSaving: phase === 'saving',
    isExportPreparing: isExporting && (!progress || phase === 'preparing'),
    isRenderingAudio,
    exportFinalizingPercent,
    isExportMuxingAndSaving,
    isExportFinalSaveIndeterminate: isExportMuxingAndSaving && (exportFinalizingPercent ?? 0) >= 98,
  };
  const isDrawing = !steps.isExportPreparing && !isExportFinalizing && !steps.isExportSaving;
  // Missing values become 0, for which no label is made. Time left is rounded up to whole seconds
  // further down, so 0.2 seconds reads as 1 second and not as 0.
  const secondsLeft = progress?.estimatedTimeRemaining ?? 0;
  const renderFps = progress?.renderFps ?? 0;
  const renderSpeedFps =
    isDrawing && Number.isFinite(renderFps) && renderFps > 0 ? sayNumber(renderFps, 1) : null;
  // An empty list counts as no list and falls back to the single reason. If that is missing too,
  // the filter leaves an empty array.
  const nativeSkipReasons = progress?.nativeStaticLayoutSkipReasons?.length
    ? progress.nativeStaticLayoutSkipReasons
    : [progress?.nativeStaticLayoutSkipReason].filter((reason) => reason !== undefined);
  return {
    ...steps,
    isExportFinalizing,
    exportFinalizingProgress,
    isVuvavedarExportInProgress: isModernVideo && isExporting,
    isLegacyExportInProgress:
      exportFormat === 'mp4' && exportPipelineModel === 'legacy' && isExporting,
    renderSpeedFps,
    runtimeLabel: route ? describeRoute(route) : null,
    nativeSkipReasons,
    nativeSkipLabel: describeSkip(nativeSkipReasons, t),
    exportRenderSpeedLabel:
      renderSpeedFps && t('editor.exportStatus.renderSpeed', { fps: renderSpeedFps }),
    timeLeftLabel:
      isDrawing && secondsLeft > 0
        ? t('editor.exportStatus.timeLeft', { time: formatClock(1000 * Math.ceil(secondsLeft)) })
        : null,
    exportPercentLabel: describeStep(progress, steps, t),
  };
}
