/*
 * Sets up the handlers of native export and then starts removing what earlier runs left behind.
 * One temps object is made here and handed to the video, layout, stream and save handlers, so that
 * a file which one of them registers is known to the others.
 */
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { createManagedExportTemps, removeAbandonedExports } from './managedExportTemps';
import { registerExportProbeIpc } from './registerExportProbeIpc';
import { registerExportSaveIpc } from './registerExportSaveIpc';
import { registerExportStreamIpc } from './registerExportStreamIpc';
import { registerNativeVideoIpc } from './registerNativeVideoIpc';
import { registerStaticLayoutIpc } from './staticLayout/registerStaticLayoutIpc';

/** The main process's part in exporting. */
export function registerNativeExportIpc(context: MainContext, programs: FfmpegPrograms) {
  const temps = createManagedExportTemps();
  registerNativeVideoIpc(context, programs, temps);
  registerStaticLayoutIpc(context, programs, temps);
  registerExportProbeIpc(context, programs);
  registerExportStreamIpc(context, temps);
  registerExportSaveIpc(context, temps);
  // The removal isn't awaited, so the handlers don't wait for it.
  const { lastingTemp, userData, temp } = context.directories;
  // Earlier versions used the last of them.
  void removeAbandonedExports([lastingTemp, userData, temp]);
}
