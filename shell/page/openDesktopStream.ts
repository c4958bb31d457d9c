import { type FrameHolder, startFrameHolder } from './frameHolder';
import { layerChannels, soundDeviceLabel } from './layerChannels';

export interface DesktopStreamOptions {
  cursor: 'never' | 'always';
  maxWidth: number;
  maxHeight: number;
  frameRate: number;
  /** What the default output plays; opening fails when there is none. */
  audio: boolean;
}

export interface DesktopStream extends FrameHolder {
  /** Stopping its tracks, and every clone of them, ends the capture. */
  stream: MediaStream;
  /** Not always as asked: without the filter it is always there, in a window's picture never. */
  isPointerInPicture: boolean;
}

/** What the main process has to know before the browser is asked. */
export interface DesktopStreamRequest {
  sourceId: string;
  cursor: DesktopStreamOptions['cursor'];
  audio: boolean;
}

export interface PreparedCapture {
  surface: 'monitor' | 'window';
  /** The browser or the system may ask what to capture; a person needs time to answer. */
  asksUser: boolean;
  isPointerInPicture: boolean;
}

export interface CaptureConnection {
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  post(channel: string, ...args: unknown[]): void;
}

/** Chromium's bridges between tracks and streams of frames. */
declare class MediaStreamTrackProcessor {
  constructor(options: { track: MediaStreamTrack; maxBufferSize?: number });
  readonly readable: ReadableStream<VideoFrame>;
}
declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> };

export type OpenDesktopStream = (
  sourceId: string,
  options: DesktopStreamOptions,
) => Promise<DesktopStream>;

/** The source is there, so a busy machine gets its time. */
const openLimitMs = 15_000;
const sourceGone = 'The screen or window to record is no longer there';

/** A track doesn't tell when its holder stops it, only when the capture ends by itself. */
function whenEnded(track: MediaStreamTrack, release: () => void): void {
  const stop = track.stop.bind(track);
  track.stop = () => {
    stop();
    release();
  };
  track.addEventListener('ended', release);
}

function holdFrames(raw: MediaStreamTrack): { track: MediaStreamTrack; holder: FrameHolder } {
  const frames = new MediaStreamTrackProcessor({ track: raw, maxBufferSize: 4 }).readable;
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const holder = startFrameHolder({ frames, output: track.writable });
  whenEnded(track, () => raw.stop());
  return { track, holder };
}

/** The browser's own calls; the ones a page finds ask for leave, which has been given here. */
type MediaCalls = Pick<MediaDevices, 'getDisplayMedia' | 'getUserMedia' | 'enumerateDevices'>;

async function openPicture(
  { getDisplayMedia }: MediaCalls,
  { surface, asksUser }: PreparedCapture,
  { cursor, maxWidth, maxHeight, frameRate }: DesktopStreamOptions,
): Promise<MediaStreamTrack> {
  const video = {
    displaySurface: surface,
    cursor,
    frameRate: { max: frameRate },
    width: { max: maxWidth },
    height: { max: maxHeight },
  };
  const monitorTypeSurfaces = surface === 'monitor' ? 'include' : 'exclude';
  const opening = getDisplayMedia.call(
    navigator.mediaDevices,
    asksUser ? ({ video, monitorTypeSurfaces } as DisplayMediaStreamOptions) : { video },
  );
  let limit: ReturnType<typeof setTimeout> | undefined;
  try {
    const stream = await Promise.race([
      opening,
      new Promise<never>((_, reject) => {
        if (!asksUser) limit = setTimeout(() => reject(new Error(sourceGone)), openLimitMs);
      }),
    ]);
    return stream.getVideoTracks()[0]!;
  } catch (error) {
    opening.then(
      (late) => {
        for (const track of late.getTracks()) track.stop();
      },
      () => {},
    );
    const isGone = error instanceof DOMException && error.name === 'NotReadableError';
    throw isGone ? new Error(sourceGone, { cause: error }) : error;
  } finally {
    clearTimeout(limit);
  }
}

async function openSystemAudio({
  getUserMedia,
  enumerateDevices,
}: MediaCalls): Promise<MediaStreamTrack> {
  const devices = await enumerateDevices.call(navigator.mediaDevices);
  const device = devices.find(({ label }) => label === soundDeviceLabel);
  if (!device) throw new Error("The sound output can't be recorded");
  const stream = await getUserMedia.call(navigator.mediaDevices, {
    audio: {
      deviceId: { exact: device.deviceId },
      echoCancellation: false,
      noiseSuppression: false,
      autoGainControl: false,
      channelCount: { ideal: 2 },
      sampleRate: { ideal: 48_000 },
    },
  });
  return stream.getAudioTracks()[0]!;
}

/** The page's way to a stream of exactly one screen or window. */
export function createDesktopStreamOpener(connection: CaptureConnection): OpenDesktopStream {
  // Pages without a secure address have none, and can't capture.
  const devices = globalThis.MediaDevices?.prototype;
  const calls = {
    getDisplayMedia: devices?.getDisplayMedia,
    getUserMedia: devices?.getUserMedia,
    enumerateDevices: devices?.enumerateDevices,
  };
  if (devices) {
    // It is nothing to choose from.
    devices.enumerateDevices = async function (this: MediaDevices) {
      const all = await calls.enumerateDevices.call(this);
      return all.filter(({ label }) => label !== soundDeviceLabel);
    };
  }

  async function open(sourceId: string, options: DesktopStreamOptions): Promise<DesktopStream> {
    const { cursor, audio } = options;
    const request: DesktopStreamRequest = { sourceId, cursor, audio };
    const endSound = () => connection.post(layerChannels.streamSoundEnded);
    const tracks: MediaStreamTrack[] = [];
    try {
      const prepared = (await connection.request(
        layerChannels.streamPrepare,
        request,
      )) as PreparedCapture;
      const { track, holder } = holdFrames(await openPicture(calls, prepared, options));
      tracks.push(track);
      if (audio) {
        const sound = await openSystemAudio(calls);
        whenEnded(sound, endSound);
        tracks.push(sound);
      }
      const { isPointerInPicture } = prepared;
      return { ...holder, stream: new MediaStream(tracks), isPointerInPicture };
    } catch (error) {
      for (const track of tracks) track.stop();
      endSound();
      throw error;
    } finally {
      await connection.request(layerChannels.streamOpened);
    }
  }

  // What is captured is told apart by time alone, so one call waits for the other.
  let lastCall: Promise<unknown> = Promise.resolve();
  return (sourceId, options) => {
    const call = lastCall.catch(() => {}).then(() => open(sourceId, options));
    lastCall = call;
    return call;
  };
}
