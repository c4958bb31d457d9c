import type { WebcamTiming } from '../../bridge/records/recording';
import { withoutExtension } from '../ground/recordingFiles';
import { writeRecordingSessionSidecar } from '../projects/recordingSession';

/** Keeps beside an unfinished take when its webcam has pictures, which no file tells by itself. */
interface WebcamTimes {
  takeStarted(path: string): void;
  /** Does nothing while the take has no file yet. */
  keep(webcamPath: string, times: WebcamTiming): Promise<void>;
  /** The take is not kept. Settles once nothing is written beside it. */
  discard(path: string): Promise<void>;
}

interface Take {
  path: string;
  /** What has been written beside it. */
  known: string;
  writing: Promise<void> | null;
}

export function createWebcamTimes(): WebcamTimes {
  /** By their paths without an extension. */
  const takes = new Map<string, Take>();
  return {
    takeStarted: (path) =>
      void takes.set(withoutExtension(path), { path, known: '', writing: null }),
    async keep(webcamPath, { timeOffsetMs, webcamGaps }) {
      const take = takes.get(withoutExtension(webcamPath).replace(/-webcam$/, ''));
      const known = JSON.stringify([timeOffsetMs, webcamGaps]);
      if (!take || take.known === known) return;
      take.known = known;
      const session = { videoPath: take.path, webcamPath, timeOffsetMs, webcamGaps };
      take.writing = Promise.resolve(take.writing)
        .then(() => writeRecordingSessionSidecar(session))
        .catch((error) => console.error('The webcam’s times could not be kept:', error));
      await take.writing;
    },
    async discard(path) {
      const take = takes.get(withoutExtension(path));
      takes.delete(withoutExtension(path));
      await take?.writing;
    },
  };
}
