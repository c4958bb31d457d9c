import { getBridge } from '../../../bridge/page';
import type { LiveTranscript } from '../../../bridge/records/cloud';
import { say } from '../../locales/say';
import { describeStorageFailure } from './describeStorageFailure';
import { announceRecording, handOverRecording } from './handOverRecording';
import type { RecordingTools, RunningRecording } from './recordingState';

const ignore = () => {};

/** Nothing more is recorded. */
export interface EndedRecording extends Pick<RunningRecording, 'screen' | 'webcam'> {
  elapsedMs: number;
  /** What was said in it. */
  transcript: Promise<LiveTranscript | undefined>;
}

/** Why a recording is lost, for the user. */
export interface RecordingFailure {
  text: string;
  detail?: string;
}

/**
 * Stores a recording and opens the editor on it. Answers why that has failed, or null. `reason` is why
 * the recording has ended by itself.
 */
export async function finishRecording(
  { screen, webcam, elapsedMs, transcript }: EndedRecording,
  reason: string | undefined,
  showMessage: RecordingTools['showMessage'],
): Promise<RecordingFailure | null> {
  const bridge = getBridge();
  const webcamTimeOffsetMs = webcam?.timeOffsetMs ?? 0;
  const webcamGaps = webcam?.findGaps() ?? [];
  const storingWebcam = webcam?.stop(Math.max(0, elapsedMs - webcamTimeOffsetMs)).catch(ignore);
  const stored = await screen.stop(elapsedMs);
  if (stored && !stored.success) {
    return {
      text: stored.message ?? say('launch.recording.notStored'),
      detail: reason ?? (stored.error && describeStorageFailure(stored.error)),
    };
  }
  if (!stored?.path) {
    // Without the screen, its picture belongs to nothing.
    webcam?.cancel();
    return {
      text: say('launch.recording.notSaved'),
      detail: reason ?? say('launch.recording.noPicture'),
    };
  }
  if (reason) await showMessage(say('launch.recording.endedEarly', { reason }));
  if (stored.hasMoved) {
    await showMessage(say('launch.recording.savedElsewhere', { path: stored.path }));
  }
  const windowArea = screen.findWindowArea?.();
  const look = {
    hideOverlayCursorByDefault: screen.isPointerInPicture,
    ...(windowArea && { windowArea }),
  };
  await handOverRecording(stored.path, look);

  const [webcamFile, hasSidecars] = await Promise.all([
    storingWebcam,
    screen.storeSidecars?.(stored.path, elapsedMs),
  ]);
  const webcamPath = webcamFile?.path ?? null;
  if (webcam || hasSidecars) {
    await bridge
      .setCurrentRecordingSession({
        videoPath: stored.path,
        webcamPath,
        timeOffsetMs: webcamTimeOffsetMs,
        ...(webcamGaps.length > 0 && { webcamGaps }),
        ...look,
      })
      .catch(ignore);
  }
  await announceRecording(stored.path, await transcript);
  // The launch bar closes once the editor is seen, and shows until then that it has still to come.
  bridge.hudOverlayDone();
  return null;
}
