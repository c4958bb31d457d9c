/**
 * Gives types to the two Chromium constructors, with the kind of track choosing what a stream
 * carries: AudioData for 'audio', VideoFrame for 'video'. Both are taken from globalThis once,
 * when the module loads.
 */
interface Carried {
  audio: AudioData;
  video: VideoFrame;
}

interface TrackStreams {
  MediaStreamTrackProcessor: new <Kind extends keyof Carried>(options: {
    track: MediaStreamTrack;
    maxBufferSize?: number;
  }) => { readonly readable: ReadableStream<Carried[Kind]> };
  MediaStreamTrackGenerator: new <Kind extends keyof Carried>(options: {
    kind: Kind;
  }) => MediaStreamTrack & { readonly writable: WritableStream<Carried[Kind]> };
}

/** Chromium's bridges between tracks and streams of what they carry. */
export const { MediaStreamTrackProcessor, MediaStreamTrackGenerator } =
  globalThis as unknown as TrackStreams;
