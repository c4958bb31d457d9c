import type { WebcamGap } from '../../../bridge/records/recording';
import { cameraConstraints } from '../devices/cameraConstraints';
import { BrowserRecorder } from './BrowserRecorder';
import { createStreamRecorder, type StreamRecorder } from './createStreamRecorder';
import { type FrameTime, followCamera } from './followCamera';
import { pickRecorderMimeType, webcamRecorderMimeCandidates } from './recorderFormats';

export interface WebcamRecorder extends StreamRecorder {
  firstFrame: Promise<FrameTime>;
  /** How much later than the take it begins; kept with what is recorded from then on. */
  timeOffsetMs: number | null;
  /** When it had no pictures, by the take's clock. */
  findGaps(): WebcamGap[];
}

async function listCameras(): Promise<MediaDeviceInfo[]> {
  const devices = await navigator.mediaDevices.enumerateDevices();
  return devices.filter(({ kind }) => kind === 'videoinput');
}

/** Answers how to open a camera, and the same one again when it has been plugged in anew. */
function createCameraOpener(deviceId: string | undefined) {
  let known: MediaDeviceInfo | undefined;

  async function findAgain({ deviceId: id, label }: MediaDeviceInfo): Promise<string> {
    const cameras = await listCameras();
    const found =
      cameras.find((camera) => camera.deviceId === id) ??
      // In another socket it may have got another id.
      cameras.find((camera) => label !== '' && camera.label === label);
    if (!found) throw new Error('It is not plugged in');
    return found.deviceId;
  }

  return async function open(): Promise<MediaStreamTrack> {
    const id = known ? await findAgain(known) : deviceId;
    const stream = await navigator.mediaDevices.getUserMedia(cameraConstraints(id));
    const track = stream.getVideoTracks()[0]!;
    const openedId = track.getSettings().deviceId;
    known ??= (await listCameras()).find((camera) => camera.deviceId === openedId);
    return track;
  };
}

/**
 * Opens the camera. The recording goes on without it while it has no pictures, which `onLost` tells, and
 * with it as soon as it has. Null when nothing can record it.
 */
export async function openWebcamRecorder(
  deviceId: string | undefined,
  onLost: () => void,
): Promise<WebcamRecorder | null> {
  let fileRecorder: BrowserRecorder | null = null;
  const camera = followCamera(createCameraOpener(deviceId), () => {
    fileRecorder?.describe();
    onLost();
  });
  try {
    await camera.opened;
    const stream = new MediaStream([camera.track]);
    const options = {
      mimeType: pickRecorderMimeType(webcamRecorderMimeCandidates),
      videoBitsPerSecond: 8_000_000,
      // MP4 comes in pieces that begin with one, and the latest piece is lost when the program dies.
      videoKeyFrameIntervalDuration: 500,
    };
    fileRecorder = new BrowserRecorder(new MediaRecorder(stream, options), () => {
      const { timeOffsetMs } = webcam;
      return timeOffsetMs === null ? {} : { timeOffsetMs, webcamGaps: webcam.findGaps() };
    });
    const recorder = createStreamRecorder(stream, fileRecorder, {
      release: camera.close,
      // What the webcam has recorded is stored with the rest.
      onEnded() {},
    });
    const webcam: WebcamRecorder = {
      ...recorder,
      start(name) {
        recorder.start(name);
        camera.start();
      },
      pause() {
        recorder.pause();
        camera.pause();
      },
      resume() {
        recorder.resume();
        camera.resume();
      },
      firstFrame: camera.firstFrame,
      timeOffsetMs: null,
      findGaps() {
        const toTake = (ms: number) => Math.max(0, Math.round(ms + (webcam.timeOffsetMs ?? 0)));
        return camera.findGaps().map(({ startMs, endMs }) => ({
          startMs: toTake(startMs),
          endMs: endMs === null ? null : toTake(endMs),
        }));
      },
    };
    return webcam;
  } catch (error) {
    camera.close();
    console.warn('The webcam is not recorded:', error);
    return null;
  }
}
