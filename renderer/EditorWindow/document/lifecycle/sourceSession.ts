import { findBridge } from '../../../../bridge/page';
import type { RecordingSession, WebcamGap } from '../../../../bridge/records/recording';
import { fileUrlToPath } from '../../../project/fileUrls';
import { resolvePlayableMediaUrl } from '../../../project/resolvePlayableMediaUrl';
import type { EditorStores } from '../editorStores';

interface SourceOptions {
  webcamPath?: string | null;
  timeOffsetMs?: number;
  webcamGaps?: readonly WebcamGap[];
  /** Whether the main process keeps its current project. */
  preserveProjectPath: boolean;
}

/** Keeps the open source and its webcam file the same here and in the main process. */
export interface SourceSession {
  /** Tells the main process which source is open. */
  setSource(videoPath: string, options: SourceOptions): Promise<void>;
  syncActiveVideoSource(videoPath: string, webcamPath?: string | null): Promise<void>;
  /** Follows the main process's session and the webcam's file; returns the way to stop. */
  connect(): () => void;
}

/** `takeNews` makes a change that isn't the user's. */
export function createSourceSession(
  { project, appearance, timeline }: EditorStores,
  takeNews: (change: () => void) => void,
): SourceSession {
  let ownRequests = 0;

  const setSource: SourceSession['setSource'] = async (videoPath, options) => {
    const { webcamPath, timeOffsetMs = 0, webcamGaps = [], preserveProjectPath } = options;
    const { setCurrentRecordingSession, setCurrentVideoPath } = findBridge();
    ownRequests++;
    try {
      if (webcamPath === undefined) {
        await setCurrentVideoPath?.(videoPath, { preserveProjectPath });
      } else {
        const hasGaps = webcamGaps.length > 0;
        const gaps = hasGaps ? { webcamGaps: [...webcamGaps] } : {};
        const session = { videoPath, webcamPath, timeOffsetMs, ...gaps };
        await setCurrentRecordingSession?.(session, { preserveProjectPath });
      }
    } finally {
      ownRequests--;
    }
  };

  const followSession = (session: RecordingSession | null) => {
    const { videoSourcePath } = project.getState();
    if (!session || fileUrlToPath(session.videoPath) !== videoSourcePath) return;
    // An answer to our own request only repeats what the document already says, and comes too late
    // to be right when the user goes on changing the webcam.
    if (ownRequests === 0) {
      takeNews(() =>
        appearance.getState().setWebcam((webcam) => ({
          ...webcam,
          enabled: Boolean(session.webcamPath),
          sourcePath: session.webcamPath ? fileUrlToPath(session.webcamPath) : null,
          timeOffsetMs: session.webcamPath ? (session.timeOffsetMs ?? webcam.timeOffsetMs) : 0,
          gaps: session.webcamGaps ?? [],
        })),
      );
    }
    timeline.getState().setSourceAudioFallbackRefreshKey((key) => key + 1);
  };

  const resolveWebcamUrl = async (sourcePath: string | null) => {
    const { setResolvedWebcamVideoUrl } = appearance.getState();
    const url = sourcePath ? await resolvePlayableMediaUrl(sourcePath) : null;
    if (appearance.getState().webcam.sourcePath === sourcePath) setResolvedWebcamVideoUrl(url);
  };

  return {
    setSource,
    syncActiveVideoSource(videoPath, webcamPath) {
      const { timeOffsetMs, gaps: webcamGaps } = appearance.getState().webcam;
      return setSource(videoPath, {
        ...(webcamPath ? { webcamPath, timeOffsetMs, webcamGaps } : {}),
        // The document stays open, with its project or without one, and so do all files that it uses.
        preserveProjectPath: true,
      });
    },
    connect() {
      void resolveWebcamUrl(appearance.getState().webcam.sourcePath);
      const stopWatching = appearance.subscribe((now, before) => {
        const { sourcePath } = now.webcam;
        if (sourcePath !== before.webcam.sourcePath) void resolveWebcamUrl(sourcePath);
      });
      const stopListening = findBridge().onRecordingSessionChanged?.(followSession);
      return () => {
        stopWatching();
        stopListening?.();
      };
    },
  };
}
