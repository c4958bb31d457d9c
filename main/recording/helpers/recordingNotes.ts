/*
 * Remembers the last stored recording between its stop and the call that finishes it, and writes a
 * diagnostics event at both. noteStop has to come before finish, which hands a recording out once
 * and then answers with a failure. Writing goes on in the background, one event after another.
 */
import type {
  NativeCaptureDiagnostics,
  StoredRecordingResult,
} from '../../../bridge/records/recording';
import type { FfmpegPrograms } from '../../ffmpeg/ffmpegPrograms';
import { appendRecordingDiagnosticsEvent } from '../recordingDiagnostics';
import { failure } from './failures';

/**
 * Notes in a file beside the recording what Windows' helper did. The recording doesn't wait for
 * them.
 */
interface RecordingNotes {
  noteStop(stored: StoredRecordingResult, capture: NativeCaptureDiagnostics | null): void;
  /** The launch bar tells how long the recording should be; answers with the last stored one. */
  finish(expectedDurationMs?: number): StoredRecordingResult;
}

export function createRecordingNotes(programs: FfmpegPrograms): RecordingNotes {
  let last: { stored: StoredRecordingResult; capture: NativeCaptureDiagnostics } | null = null;
  let lastNote: Promise<unknown> = Promise.resolve();

  function note(phase: string, capture: NativeCaptureDiagnostics, expectedDurationMs?: number) {
    const { backend, outputPath, systemAudioPath, microphonePath, fileSizeBytes } = capture;
    if (!outputPath) return;
    const event = {
      backend,
      phase,
      outputPath,
      systemAudioPath,
      microphonePath,
      expectedDurationMs,
      error: capture.error,
      processOutput: phase === 'stop' ? capture.processOutput : undefined,
      details: { fileSizeBytes },
    };
    // Chained so that events are written in the order in which they were noted. The catch keeps
    // the chain resolved; without it, one failed write would skip the later ones.
    lastNote = lastNote
      .then(() => appendRecordingDiagnosticsEvent(outputPath, event, programs))
      .catch((error) => console.error('Failed to write Windows recording diagnostics:', error));
  }

  return {
    noteStop(stored, capture) {
      // A failed stop, or one without diagnostics, also clears what an earlier recording left, so
      // finish can't answer with the wrong one.
      last = stored.success && capture ? { stored, capture } : null;
      if (capture) note('stop', capture);
    },
    finish(expectedDurationMs) {
      if (!last) return failure('No native Windows video pending for mux');
      const { stored, capture } = last;
      last = null;
      note('mux-complete', capture, expectedDurationMs);
      return stored;
    },
  };
}
