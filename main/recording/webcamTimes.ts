import type { RecordingSession } from '../../bridge/records/recording';
import { deleteFile } from '../ground/deleteFile';
import { withoutExtension } from '../ground/recordingFiles';
import { recordingSessionSidecarPath } from '../projects/projectPaths';
import { writeRecordingSessionSidecar } from '../projects/recordingSession';

/** Keeps beside an unfinished film when its webcam has pictures, which no file tells by itself. */
interface WebcamTimes {
  filmStarted(path: string): void;
  /** Does nothing while the film has no file yet. */
  keep(
    webcamPath: string,
    times: Pick<RecordingSession, 'timeOffsetMs' | 'webcamGaps'>,
  ): Promise<void>;
  /** The film is not kept. */
  discard(path: string): Promise<void>;
}

interface Film {
  path: string;
  /** What has been written beside it. */
  known: string;
  writing: Promise<void> | null;
}

export function createWebcamTimes(): WebcamTimes {
  /** By their paths without an extension. */
  const films = new Map<string, Film>();
  return {
    filmStarted: (path) =>
      void films.set(withoutExtension(path), { path, known: '', writing: null }),
    async keep(webcamPath, { timeOffsetMs, webcamGaps }) {
      const film = films.get(withoutExtension(webcamPath).replace(/-webcam$/, ''));
      const known = JSON.stringify([timeOffsetMs, webcamGaps]);
      if (!film || film.known === known) return;
      film.known = known;
      const session = { videoPath: film.path, webcamPath, timeOffsetMs, webcamGaps };
      film.writing = Promise.resolve(film.writing)
        .then(() => writeRecordingSessionSidecar(session))
        .catch((error) => console.error('The webcam’s times could not be kept:', error));
      await film.writing;
    },
    async discard(path) {
      const film = films.get(withoutExtension(path));
      films.delete(withoutExtension(path));
      if (!film?.writing) return;
      await film.writing;
      await deleteFile(recordingSessionSidecarPath(path));
    },
  };
}
