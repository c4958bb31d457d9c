/*
 * Answers the windows' requests about the cursor track of a recording. Pausing and resuming go
 * straight to the running telemetry, while loading and saving first settle on a video: the given
 * path, or else the current one. Loading and saving run through one wrapper, which turns a
 * rejection into a reply with no samples.
 */
import type {
  CursorTelemetryReply,
  CursorTelemetrySample,
} from '../../../bridge/records/recording';
import type { MainContext } from '../../context';
import { normalizeLocalPath } from '../../ground/localPaths';
import type { RescuedRecordings } from '../rescuedRecordings';
import { clampEpochMs } from './clampEpochMs';
import { readCursorTelemetry, writeCursorTelemetry } from './cursorSamples';
import type { CursorTelemetry } from './cursorTelemetry';

async function answer(
  load: () => Promise<CursorTelemetrySample[]>,
  failure: string,
): Promise<CursorTelemetryReply> {
  try {
    // Awaited here, inside the try; a bare returned promise would reject past the catch and reach
    // the caller as an error.
    return { success: true, samples: await load() };
  } catch (error) {
    console.error(`${failure}:`, error);
    return { success: false, message: failure, error: String(error), samples: [] };
  }
}

export function registerCursorTelemetryIpc(
  { ipc, activeMedia }: MainContext,
  telemetry: Pick<
    CursorTelemetry,
    'pauseCursorClock' | 'resumeCursorClock' | 'rescueUnsavedSamples'
  >,
  rescued: Pick<RescuedRecordings, 'forget'>,
): void {
  const findVideo = (path?: string | null) =>
    normalizeLocalPath(path) ?? normalizeLocalPath(activeMedia.currentVideoPath);

  ipc.handle('pause-cursor-capture', (_, epochMs) => {
    telemetry.pauseCursorClock(clampEpochMs(epochMs));
    return { success: true };
  });
  ipc.handle('resume-cursor-capture', (_, epochMs) => {
    telemetry.resumeCursorClock(clampEpochMs(epochMs));
    return { success: true };
  });
  ipc.handle('get-cursor-telemetry', async (_, path) => {
    const video = findVideo(path);
    // With no video there is nothing to load, which counts as success; saving without one is a
    // failure, since the samples would be lost.
    if (video === null) return { success: true, samples: [] };
    const load = async () => {
      const stored = await readCursorTelemetry(video);
      // An empty file leads to the samples still in memory or in the journal. If reading throws,
      // the recording isn't forgotten and stays on offer.
      const samples = stored.length > 0 ? stored : await telemetry.rescueUnsavedSamples(video);
      // The editor asks as soon as it has the recording. Until then, it is offered.
      await rescued.forget(video);
      return samples;
    };
    return answer(load, 'Failed to load cursor telemetry');
  });
  ipc.handle('set-cursor-telemetry', async (_, path, samples) => {
    const video = findVideo(path);
    if (video === null) {
      const message = 'No video path available for cursor telemetry';
      return { success: false, message, error: 'Missing video path', samples: [] };
    }
    return answer(() => writeCursorTelemetry(video, samples), 'Failed to save cursor telemetry');
  });
}
