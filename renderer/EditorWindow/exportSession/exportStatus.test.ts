/*
 * Checks the texts and flags that the export menu derives from a running export, one table row for
 * each situation. A row gives a few progress fields, the format, the expected label and the flags
 * that matter for it; the pipeline is the modern one throughout.
 */
import { expect, test } from 'vitest';
import type { ExportProgress } from '../../export/progress/ExportProgress';
import { say } from '../../locales/say';
import { type ExportStatus, getExportStatus } from './exportStatus';

/**
 * The base that the rows are laid over. Its 50.4 comes out as "50% complete", so the rounding is
 * checked too.
 */
const drawing: ExportProgress = {
  currentFrame: 45,
  totalFrames: 90,
  percentage: 50.4,
  estimatedTimeRemaining: 2,
};
/**
 * For a modern MP4, 97 is still shown as a number; the row with 98 switches to the text without
 * one.
 */
const finalizing: ExportProgress = { ...drawing, phase: 'finalizing', renderProgress: 97 };

test.each<[Partial<ExportProgress> | null, 'mp4' | 'gif', string, Partial<ExportStatus>]>([
  [null, 'mp4', 'Preparing export...', { isExportPreparing: true }],
  [
    { renderFps: 23.44, renderBackend: 'webgl', encodeBackend: 'ffmpeg', encoderName: 'x264' },
    'mp4',
    '50% complete',
    { exportRenderSpeedLabel: 'Render speed 23.4 FPS', runtimeLabel: 'WebGL + Vazeza (x264)' },
  ],
  [{ encoderName: 'x264' }, 'mp4', '50% complete', { runtimeLabel: 'x264', renderSpeedFps: null }],
  [finalizing, 'mp4', 'Muxing and saving 97%', { isExportFinalSaveIndeterminate: false }],
  [
    { ...finalizing, renderProgress: 98 },
    'mp4',
    'Muxing audio and saving file...',
    { isExportFinalSaveIndeterminate: true },
  ],
  [
    { ...finalizing, renderProgress: 99, audioProgress: 0.336 },
    'mp4',
    'Rendering audio 34%',
    { isExportFinalSaveIndeterminate: false, exportFinalizingPercent: 99 },
  ],
  [finalizing, 'gif', 'Finalizing 97%', { isExportMuxingAndSaving: false }],
  [{ phase: 'saving' }, 'mp4', 'Saving...', { isExportSaving: true }],
  [
    { nativeStaticLayoutSkipReasons: ['odd size', 'b', 'c'] },
    'mp4',
    '50% complete',
    { nativeSkipLabel: 'Native skipped: odd size (+2 more)' },
  ],
])('the menu shows where an export is: %o of a %s', (progress, exportFormat, label, status) => {
  // A null row stays null here, which stands for the time before the first progress report.
  // toMatchObject ignores the fields that a row doesn't name.
  expect(
    getExportStatus(
      {
        state: 'running',
        run: { cancel() {} },
        progress: progress && { ...drawing, ...progress },
      },
      { exportFormat, exportPipelineModel: 'modern' },
      say,
    ),
  ).toMatchObject({ exportPercentLabel: label, ...status });
});
