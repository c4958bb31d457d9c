import { errorMessage } from '../../../bridge/errorMessage';
import type {
  CaptureSource,
  NativeCaptureDiagnostics,
  StoredRecordingResult,
} from '../../../bridge/records/recording';
import type { ShellWindow } from '../../../shell';
import { collectFiles, fileSize, removeFile, removeFiles } from './captureFiles';
import type { CapturePlan, CaptureSystem } from './capturePlan';
import { failure } from './failures';
import { type HelperProcess, waitForEnd } from './helperProcess';

const stopMs = 45_000;
/** How long a discarded recording's helper may take to end. What it still writes is deleted. */
const discardMs = 5000;

/** A recording that a helper makes or has made. */
export interface Capture {
  helper: HelperProcess;
  plan: CapturePlan;
  source: CaptureSource;
  /** The helper records the microphone, as it was asked to. */
  hasMicrophone: boolean;
  isPaused: boolean;
  /** What was recorded while the user was counted down is no take yet. */
  hasBegun: boolean;
  isThrownAway?: boolean;
  /** When the take would have begun without its pauses, by `performance.now()`. */
  startedAt: number;
  pausedAt: number;
}

export interface SavingSurroundings {
  /**
   * Throws with the reason when the video can't be played. Without a window, nobody is there to be
   * shown it.
   */
  finalize(videoPath: string, by: ShellWindow | null): Promise<StoredRecordingResult>;
  onDiscarded(videoPath: string): Promise<void>;
  setDiagnostics(record: Omit<NativeCaptureDiagnostics, 'timestamp'>): void;
  /** Keeps a sound that nobody needs, to look into a complaint. */
  keepsAllSound: boolean;
}

/** What becomes of a recording whose helper has been told to stop, or has ended by itself. */
interface CaptureSaving {
  /** Notes the state of a recording, for finding out later what went wrong. */
  note(phase: NativeCaptureDiagnostics['phase'], capture: Capture, error?: unknown): Promise<void>;
  save(capture: Capture, by: ShellWindow | null): Promise<StoredRecordingResult>;
  discard(capture: Capture): Promise<StoredRecordingResult>;
}

const reportedPath = ({ output }: HelperProcess) =>
  output.match(/Recording stopped\. Output path: (.*)/)?.[1]?.trim() || null;

export function createCaptureSaving(
  { backend, texts }: CaptureSystem,
  { finalize, onDiscarded, setDiagnostics, keepsAllSound }: SavingSurroundings,
): CaptureSaving {
  const note: CaptureSaving['note'] = async (phase, capture, error) => {
    const { plan, source, helper, hasMicrophone } = capture;
    const processOutput = helper.output.trim();
    setDiagnostics({
      backend,
      phase,
      sourceId: source.id,
      sourceType: source.sourceType ?? 'unknown',
      ...plan.details,
      helperPath: plan.program,
      outputPath: plan.video.path,
      systemAudioPath: plan.systemAudio?.path ?? null,
      microphonePath: hasMicrophone ? (plan.microphone?.path ?? null) : null,
      ...(processOutput && { processOutput }),
      fileSizeBytes: await fileSize(plan.video.path),
      ...(error !== undefined && { error: errorMessage(error) }),
    });
  };

  /** Why the recording may be incomplete; undefined when the helper has nothing to complain about. */
  async function waitForHelper({ helper }: Capture): Promise<Error | undefined> {
    const end = await waitForEnd(helper, stopMs);
    if (!end) return new Error(texts.stopTimedOut);
    if (end.code === 0 || reportedPath(helper)) return undefined;
    return new Error(helper.output.trim() || `${texts.ended} with code ${end.code ?? 'unknown'}`);
  }

  return {
    note,
    async save(capture, by) {
      const complaint = await waitForHelper(capture);
      const { helper, plan, hasMicrophone } = capture;
      const reported = reportedPath(helper);
      try {
        if (plan.microphone && !hasMicrophone && !keepsAllSound) {
          await removeFile(plan.microphone, plan, reported);
        }
        await collectFiles(hasMicrophone ? plan : { ...plan, microphone: null }, reported);
        // The take is kept whenever it can be played, whatever the helper reports.
        const stored = await finalize(plan.video.path, by);
        await note('stop', capture, complaint);
        return stored;
      } catch (error) {
        console.error(`${texts.failedToStop}:`, complaint, error);
        await note('stop', capture, complaint ?? error);
        return failure(texts.failedToStop, complaint ?? error);
      }
    },
    async discard({ helper, plan }) {
      await waitForEnd(helper, discardMs);
      try {
        await removeFiles(plan, reportedPath(helper));
        await onDiscarded(plan.video.path);
        return { success: true, path: plan.video.path };
      } catch (error) {
        return failure(texts.failedToStop, error);
      }
    },
  };
}
