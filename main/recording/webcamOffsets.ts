import { deleteFile } from '../ground/deleteFile';
import { withoutExtension } from '../ground/recordingFiles';
import { recordingSessionSidecarPath } from '../projects/projectPaths';
import { writeRecordingSessionSidecar } from '../projects/recordingSession';

/** Keeps beside an unfinished film when its webcam's picture begins, which no file tells by itself. */
interface WebcamOffsets {
  filmStarted(path: string): void;
  /** Does nothing while the film has no file yet. */
  keep(webcamPath: string, timeOffsetMs: number): Promise<void>;
  /** The film is not kept. */
  discard(path: string): Promise<void>;
}

export function createWebcamOffsets(): WebcamOffsets {
  /** By their paths without an extension; what was written beside them. */
  const films = new Map<string, { path: string; written: Promise<void> | null }>();
  return {
    filmStarted: (path) => void films.set(withoutExtension(path), { path, written: null }),
    async keep(webcamPath, timeOffsetMs) {
      const film = films.get(withoutExtension(webcamPath).replace(/-webcam$/, ''));
      if (!film || film.written) return;
      film.written = writeRecordingSessionSidecar({
        videoPath: film.path,
        webcamPath,
        timeOffsetMs,
      }).catch((error) => console.error('The webcam’s offset could not be kept:', error));
      await film.written;
    },
    async discard(path) {
      const film = films.get(withoutExtension(path));
      films.delete(withoutExtension(path));
      if (!film?.written) return;
      await film.written;
      await deleteFile(recordingSessionSidecarPath(path));
    },
  };
}
