/*
 * Gathers facts about the browser and the machine, asking the bridge for those the page can't
 * know.
 */
import { findBridge } from '../../../bridge/page';
import type { ExportHardwareInfo } from '../../../bridge/records/exportHardware';

/** The machine, for the report of a failed export. */
export interface ExportRuntimeDiagnostics {
  userAgent?: string;
  logicalProcessors?: number;
  deviceMemoryGb?: number;
  appVersion?: string;
  hardware?: ExportHardwareInfo;
}

/** What can't be found out is left out. */
export async function collectRuntimeDiagnostics(
  browser: Navigator & { deviceMemory?: number } = navigator,
): Promise<ExportRuntimeDiagnostics> {
  const { getAppVersion, getExportHardwareInfo } = findBridge();
  // Both questions run side by side, and each catches its own failure, so one that fails doesn't
  // cost the other's answer. A method the bridge lacks is skipped and gives undefined.
  const [appVersion, hardwareReply] = await Promise.all([
    getAppVersion?.().catch(() => undefined),
    getExportHardwareInfo?.().catch(() => undefined),
  ]);
  return {
    userAgent: browser.userAgent || undefined,
    logicalProcessors: browser.hardwareConcurrency || undefined,
    deviceMemoryGb: browser.deviceMemory || undefined,
    appVersion,
    hardware: hardwareReply?.success ? hardwareReply.hardware : undefined,
  };
}
