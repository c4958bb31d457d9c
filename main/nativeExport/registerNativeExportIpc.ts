import type { MainContext } from '../app/context';
import type { FfmpegPrograms } from './ffmpegPrograms';
import { createManagedExportTemps } from './managedExportTemps';
import { registerExportProbeIpc } from './registerExportProbeIpc';
import { registerExportStreamIpc } from './registerExportStreamIpc';

/** The main process's part in exporting. */
export function registerNativeExportIpc(context: MainContext, programs: FfmpegPrograms) {
  const temps = createManagedExportTemps();
  registerExportStreamIpc(context, temps);
  registerExportProbeIpc(context, programs);
}
