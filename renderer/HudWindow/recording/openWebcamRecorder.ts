import { cameraConstraints } from '../devices/cameraConstraints';
import { BrowserRecorder } from './BrowserRecorder';
import { createStreamRecorder, type StreamRecorder } from './createStreamRecorder';
import { type FrameTime, noticeFirstFrame } from './noticeFirstFrame';
import { pickRecorderMimeType, webcamRecorderMimeCandidates } from './recorderFormats';

export interface WebcamRecorder extends StreamRecorder {
  firstFrame: Promise<FrameTime>;
  /** How much later than the film it begins; kept with what is recorded from then on. */
  timeOffsetMs: number | null;
}

/** Opens the camera; null when that fails, and the recording goes on without it. */
export async function openWebcamRecorder(
  deviceId: string | undefined,
): Promise<WebcamRecorder | null> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(cameraConstraints(deviceId));
    const release = () => {
      for (const track of stream.getTracks()) track.stop();
    };
    try {
      const { track, start, firstFrame } = noticeFirstFrame(stream.getVideoTracks()[0]!);
      const webcamStream = new MediaStream([track]);
      const options = {
        mimeType: pickRecorderMimeType(webcamRecorderMimeCandidates),
        videoBitsPerSecond: 8_000_000,
      };
      const fileRecorder = new BrowserRecorder(new MediaRecorder(webcamStream, options), () =>
        webcam.timeOffsetMs === null ? {} : { timeOffsetMs: webcam.timeOffsetMs },
      );
      const recorder = createStreamRecorder(webcamStream, fileRecorder, {
        release,
        // What the webcam has recorded is stored with the rest.
        onEnded() {},
      });
      const webcam: WebcamRecorder = {
        ...recorder,
        start(name) {
          recorder.start(name);
          start();
        },
        firstFrame,
        timeOffsetMs: null,
      };
      return webcam;
    } catch (error) {
      release();
      throw error;
    }
  } catch (error) {
    console.warn('The webcam is not recorded:', error);
    return null;
  }
}
