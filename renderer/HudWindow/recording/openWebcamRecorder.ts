import { createStreamRecorder, type StreamRecorder } from './createStreamRecorder';
import { webcamRecorderMimeCandidates } from './recorderFormats';

/** Opens the camera; null when that fails, and the recording goes on without it. */
export async function openWebcamRecorder(
  deviceId: string | undefined,
): Promise<StreamRecorder | null> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia({
      video: {
        ...(deviceId && { deviceId: { exact: deviceId } }),
        width: { ideal: 1280 },
        height: { ideal: 720 },
        frameRate: { ideal: 30, max: 30 },
      },
      audio: false,
    });
    const release = () => {
      for (const track of stream.getTracks()) track.stop();
    };
    try {
      return createStreamRecorder(stream, {
        mimeCandidates: webcamRecorderMimeCandidates,
        videoBitsPerSecond: 8_000_000,
        release,
        // What there is of it is stored with the rest.
        onEnded() {},
      });
    } catch (error) {
      release();
      throw error;
    }
  } catch (error) {
    console.warn('The webcam is not recorded:', error);
    return null;
  }
}
