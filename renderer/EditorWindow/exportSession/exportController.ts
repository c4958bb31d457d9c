import type { StoreApi } from 'zustand/vanilla';
import { awaitedLater } from '../../../bridge/awaitedLater';
import { findBridge } from '../../../bridge/page';
import { createEncoderSupport } from '../../export/encode/encoderSupport';
import {
  createNvidiaCudaExport,
  type NvidiaCudaExport,
} from '../../export/encode/nvidiaCudaExport';
import type { ExportRequest } from '../../export/types';
import { preloadCursorAssets } from '../../scene/cursor/cursorAssets';
import { prepareDemuxers } from '../../scene/media/MediaDemuxer';
import type { Notify } from '../document/documentContext';
import type { EditorStores } from '../document/editorStores';
import { isExportUnfinished } from '../document/exportStores';
import type { EditingController } from '../editing/editingController';
import { createExportDialogActions, type ExportDialogActions } from './exportDialogActions';
import { createExportDimensions, type ExportDimensions } from './exportDimensions';
import { createExportRunner } from './exportRunner';
import type { ExporterLoaders, ExportSource } from './prepareExport';
import { type RenderAiProxy, renderAiProxy } from './renderAiProxy';
import type { SmokeExportConfig } from './smokeExportConfig';
import { driveSmokeExport } from './smokeExportDriver';
import { FAILURE_TOAST_ID } from './tellSaved';

/** Turns the edit into a file. Its members stay the same as long as the window lives. */
export interface ExportController {
  readonly dialogActions: ExportDialogActions;
  /** How large the exports become. */
  readonly dimensions: StoreApi<ExportDimensions>;
  readonly nvidiaCuda: StoreApi<NvidiaCudaExport>;
  /** Settles when the run has ended, however it ended. */
  handleExport(request: ExportRequest): Promise<void>;
  /** A small copy of the edit for the online service. */
  renderAiProxy: RenderAiProxy;
  /** Starts to follow the edit, and runs an unattended export; returns the way to end all exports. */
  connect(): () => void;
}

async function isEncoderSupported(config: VideoEncoderConfig): Promise<boolean> {
  return (await VideoEncoder.isConfigSupported(config)).supported === true;
}

const lazyLoaders: ExporterLoaders = {
  async gif() {
    const { GifExporter } = await import('../../export/gif/GifExporter');
    return (config) => new GifExporter(config);
  },
  async video(pipeline) {
    if (pipeline === 'legacy') {
      const { VideoExporter } = await import('../../export/video/VideoExporter');
      return (config) => new VideoExporter(config);
    }
    const { createModernVideoExporter } = await import(
      '../../export/video/createModernVideoExporter'
    );
    return createModernVideoExporter;
  },
};

function endSmokeRun(isSuccess: boolean): void {
  const { endUnattendedExport } = findBridge();
  if (endUnattendedExport) endUnattendedExport(isSuccess);
  else window.close();
}

export function createExportController({
  stores,
  editing,
  notify,
  smoke,
  loaders = lazyLoaders,
}: {
  stores: EditorStores;
  editing: Pick<EditingController, 'cursor' | 'projection' | 'audio'>;
  notify: Notify;
  smoke: SmokeExportConfig;
  loaders?: ExporterLoaders;
}): ExportController {
  const dimensions = createExportDimensions(stores, createEncoderSupport(isEncoderSupported));
  const nvidiaCuda = createNvidiaCudaExport();
  const source: ExportSource = {
    stores,
    editing,
    dimensions,
    smoke,
    loaders,
    usesNvidiaCuda: () => nvidiaCuda.state.getState().experimentalNvidiaCudaExport,
  };
  const runner = createExportRunner({ ...source, notify, endSmokeRun });
  const { handleExport } = runner;

  /**
   * Reports a running export to the main process, which then asks before the window closes, and
   * keeps the files readable. Once a film is saved, nothing tells any more why it wasn't.
   */
  const followExport = () =>
    stores.exportSession.subscribe((now, before) => {
      const isUnfinished = isExportUnfinished(now.exportJob);
      if (isUnfinished !== isExportUnfinished(before.exportJob)) {
        findBridge().setHasUnfinishedExport?.(isUnfinished);
      }
      if (now.exportJob.state === 'saved' && before.exportJob.state !== 'saved') {
        notify.dismiss?.(FAILURE_TOAST_ID);
      }
    });

  /**
   * Loads the exporter while the menu is open, because that takes as long as drawing a second of
   * the film.
   */
  const loadExporter = () => {
    const { exportPipelineModel } = stores.exportSettings.getState();
    void awaitedLater(loaders.video(exportPipelineModel));
    // One for the recording, and one for a webcam or a sound.
    prepareDemuxers(2);
    findBridge().nativeVideoExportPrepare?.();
  };
  const followMenu = () => {
    if (smoke.enabled) {
      loadExporter();
      // The preview would otherwise load the cursors just when the export begins.
      preloadCursorAssets().catch(() => {});
    }
    return stores.exportSession.subscribe((now, before) => {
      if (now.showExportDropdown && !before.showExportDropdown) loadExporter();
    });
  };

  let copies = 0;
  /** The main process keeps the files readable while they are copied, whatever is opened meanwhile. */
  const copyEdit: RenderAiProxy = async (options) => {
    copies++;
    findBridge().setIsCopyingEdit?.(true);
    try {
      return await renderAiProxy(source, options);
    } finally {
      copies--;
      findBridge().setIsCopyingEdit?.(copies > 0);
    }
  };

  /** The file of a running export can't be saved any more when the editor closes. */
  const abandonExport = stores.exportSession.getState().discardExportJob;

  return {
    dialogActions: createExportDialogActions(stores, runner, dimensions.dimensions, notify),
    dimensions: dimensions.dimensions,
    nvidiaCuda: nvidiaCuda.state,
    handleExport,
    renderAiProxy: copyEdit,
    connect() {
      const stops = [
        dimensions.connect(),
        nvidiaCuda.connect(),
        followExport(),
        followMenu(),
        driveSmokeExport({
          smoke,
          stores,
          sidecars: editing.audio.sidecars,
          handleExport,
          endSmokeRun,
        }),
      ];
      window.addEventListener('pagehide', abandonExport);
      return () => {
        window.removeEventListener('pagehide', abandonExport);
        for (const stop of stops) stop();
        abandonExport();
      };
    },
  };
}
