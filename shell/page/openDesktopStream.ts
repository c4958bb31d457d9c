import type { CaptureConnection } from './CaptureConnection';
import { NoPictureSentError, SourceGoneError } from './captureRefusals';
import { type FrameHolder, startFrameHolder } from './frameHolder';
import { layerChannels } from './layerChannels';
import { serveSoundDevices } from './soundDevices';
import { whenEnded } from './whenEnded';

interface DesktopStreamOptions {
  cursor: 'never' | 'always';
  maxWidth: number;
  maxHeight: number;
  frameRate: number;
  /** Whether to record what the default output plays; opening fails when there is no output. */
  audio: boolean;
  /** Ends the wait for a user who is asked what to record. */
  signal?: AbortSignal;
}

interface DesktopStream extends FrameHolder {
  /** Stopping its tracks, and every clone of them, ends the capture. */
  stream: MediaStream;
  /** Not always as asked: without the filter it is always there, in a window's picture never. */
  isPointerInPicture: boolean;
  /** Whether it may be a window with the room for its shadow, which Wayland desktops deliver in black. */
  hasShadowRoom: boolean;
  /** Settles when the browser sends no pictures any more, right before the stream ends for that. */
  pictureLost: Promise<void>;
  /** For sound that has ended by itself; fails as long as there is no sound server. */
  reopenSound(): Promise<MediaStreamTrack>;
}

/** What the main process has to know before the browser is asked. */
export interface DesktopStreamRequest {
  sourceId: string;
  cursor: DesktopStreamOptions['cursor'];
}

export interface PreparedCapture {
  surface: 'monitor' | 'window';
  /** Who may ask the user what to capture; a person needs time to answer. */
  asker: 'browser' | 'desktop' | null;
  isPointerInPicture: boolean;
  /** The moment from which the browser counts the time of its frames, by `Date.now()`. */
  clockZero: number;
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

/** Long, because the source is known to exist and a busy machine may need the time. */
const openLimitMs = 15_000;

/** The browser waits from one picture to the next, and each time its timer comes a little late. */
const timerDelayMs = 0.3;

const readFrames = (track: MediaStreamTrack) =>
  new MediaStreamTrackProcessor({ track, maxBufferSize: 4 }).readable;

/** Longer than the last frames need on their way. */
const lastFramesMs = 500;

const noFrames = () =>
  new ReadableStream<VideoFrame>({
    start(output) {
      output.close();
    },
  });

/** `reopen` opens the same picture anew when the browser has stopped sending it. */
function holdFrames(
  raw: MediaStreamTrack,
  { clockZero, asker }: PreparedCapture,
  reopen: () => Promise<MediaStreamTrack>,
) {
  let current = raw;
  let tellLost = () => {};
  const pictureLost = new Promise<void>((resolve) => {
    tellLost = resolve;
  });
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  /** Where a window closes before its first picture, the browser ends the track, but not its frames. */
  function readToEnd(source: MediaStreamTrack) {
    const endFrames = () => {
      if (source === current) goOnWith(noFrames());
    };
    source.addEventListener('ended', () => setTimeout(endFrames, lastFramesMs));
    return readFrames(source);
  }
  async function renew(): Promise<void> {
    const stalled = current;
    try {
      current = await reopen();
      if (track.readyState === 'ended') current.stop();
      else goOnWith(readToEnd(current));
    } catch {
      tellLost();
    } finally {
      stalled.stop();
    }
  }
  const { goOnWith, ...holder } = startFrameHolder(
    { frames: readToEnd(raw), output: track.writable, isSparse: asker === 'desktop' },
    clockZero,
    () => void renew(),
  );
  whenEnded(track, () => current.stop());
  return { track, holder: { ...holder, pictureLost } };
}

/** Rejects when the signal is aborted, and never resolves. */
function untilTakenBack(signal: AbortSignal | undefined): Promise<never> {
  return new Promise((_, reject) => {
    signal?.throwIfAborted();
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true });
  });
}

async function openPicture(
  getDisplayMedia: MediaDevices['getDisplayMedia'],
  { surface, asker }: PreparedCapture,
  { cursor, maxWidth, maxHeight, frameRate, signal }: DesktopStreamOptions,
): Promise<MediaStreamTrack> {
  const video = {
    displaySurface: surface,
    cursor,
    frameRate: { max: 1000 / (1000 / frameRate - timerDelayMs) },
    width: { max: maxWidth },
    height: { max: maxHeight },
  };
  signal?.throwIfAborted();
  const monitorTypeSurfaces = surface === 'monitor' ? 'include' : 'exclude';
  // Where the desktop asks, a browser that must leave out screens would capture its own page instead.
  const request = asker === 'browser' ? { video, monitorTypeSurfaces } : { video };
  const opening = getDisplayMedia.call(navigator.mediaDevices, request);
  let limit: ReturnType<typeof setTimeout> | undefined;
  try {
    const stream = await Promise.race([
      opening,
      untilTakenBack(signal),
      new Promise<never>((_, reject) => {
        if (!asker) limit = setTimeout(() => reject(new SourceGoneError()), openLimitMs);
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
    throw isGone ? new SourceGoneError(error) : error;
  } finally {
    clearTimeout(limit);
  }
}

/** Waits for the first picture, which comes when the user has chosen one. A refusal ends the capture. */
async function untilChosen(
  picture: MediaStreamTrack,
  holder: FrameHolder,
  signal: AbortSignal | undefined,
  isRefusal: () => Promise<unknown>,
): Promise<void> {
  const ended = new Promise<'ended'>((resolve) => {
    picture.addEventListener('ended', () => resolve('ended'));
    if (picture.readyState === 'ended') resolve('ended');
  });
  const first = await Promise.race([holder.nextFrameAt(), ended, untilTakenBack(signal)]);
  if (first !== 'ended') return;
  if (await isRefusal()) throw new DOMException('Nothing was chosen', 'AbortError');
  throw new NoPictureSentError('The desktop sent no picture');
}

/** The page's way to a stream of exactly one screen or window. */
export function createDesktopStreamOpener(connection: CaptureConnection): OpenDesktopStream {
  // The one that a page finds asks for permission first, which has been given here. Pages without a
  // secure address have no media devices, and can't capture.
  const getDisplayMedia = globalThis.MediaDevices?.prototype.getDisplayMedia;
  const openSound = serveSoundDevices(connection);

  // The main process can't tell apart two captures that are opened at once, so each call waits for the
  // one before.
  let lastCall: Promise<unknown> = Promise.resolve();
  function inTurn<Opened>(open: () => Promise<Opened>): Promise<Opened> {
    const call = lastCall.catch(() => {}).then(open);
    lastCall = call;
    return call;
  }

  async function openPreparedPicture(sourceId: string, options: DesktopStreamOptions) {
    const request: DesktopStreamRequest = { sourceId, cursor: options.cursor };
    const prepared = (await Promise.race([
      connection.request(layerChannels.streamPrepare, request),
      untilTakenBack(options.signal),
    ])) as PreparedCapture;
    return { prepared, picture: await openPicture(getDisplayMedia, prepared, options) };
  }

  async function open(sourceId: string, options: DesktopStreamOptions): Promise<DesktopStream> {
    const tracks: MediaStreamTrack[] = [];
    try {
      if (options.audio) tracks.push(await openSound());
      const { prepared, picture } = await openPreparedPicture(sourceId, options);
      const reopen = () =>
        inTurn(async () => {
          try {
            return (await openPreparedPicture(sourceId, options)).picture;
          } finally {
            await connection.request(layerChannels.streamOpened);
          }
        });
      const { track, holder } = holdFrames(picture, prepared, reopen);
      tracks.push(track);
      // Where the user is asked, the browser delivers the track before there is an answer.
      const isRefusal = () => connection.request(layerChannels.streamRefused);
      if (prepared.asker) await untilChosen(picture, holder, options.signal, isRefusal);
      const { isPointerInPicture, asker } = prepared;
      const hasShadowRoom =
        asker === 'desktop' &&
        (await connection.request(layerChannels.streamHasShadowRoom)) === true;
      return {
        ...holder,
        stream: new MediaStream(tracks),
        isPointerInPicture,
        hasShadowRoom,
        reopenSound: openSound,
      };
    } catch (error) {
      for (const track of tracks) track.stop();
      throw error;
    } finally {
      await connection.request(layerChannels.streamOpened);
    }
  }

  return (sourceId, options) => inTurn(() => open(sourceId, options));
}
