import type { ExportMeter } from './ExportMeter';
import type { ExportProgressMeter } from './ExportProgressMeter';

/** What the last steps of an export work with. */
export interface FinishingTools {
  meter: ExportMeter;
  progress: ExportProgressMeter;
}
