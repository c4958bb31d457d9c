/** By preference; the screen's are what the browser encodes fastest. */
export const screenRecorderMimeCandidates = [
  'video/webm;codecs=h264',
  'video/webm;codecs=vp9',
  'video/webm',
  'video/webm;codecs=vp8',
  'video/webm;codecs=av1',
] as const;

export const webcamRecorderMimeCandidates = [
  'video/mp4;codecs=avc1.42E01E',
  'video/mp4;codecs=avc1',
  'video/mp4;codecs=h264',
  'video/mp4',
  'video/webm;codecs=h264',
  'video/webm;codecs=vp9',
  'video/webm',
  'video/webm;codecs=vp8',
] as const;

interface MediaSupport {
  canRecord(type: string): boolean;
  canPlay(type: string): boolean;
}

function browserSupport(): MediaSupport {
  const video = document.createElement('video');
  const canPlay = (type: string) => video.canPlayType(type) !== '';
  return {
    canRecord: (type) => MediaRecorder.isTypeSupported(type),
    canPlay(type) {
      // The browser denies that it plays H.264 in WebM, but it does wherever it plays it in MP4.
      return canPlay(type.replace('video/webm;codecs=h264', 'video/mp4;codecs=avc1.42E01E'));
    },
  };
}

/** The first type that can also be played here; undefined leaves the choice to the recorder. */
export function pickRecorderMimeType(
  candidates: readonly string[],
  { canRecord, canPlay }: MediaSupport = browserSupport(),
): string | undefined {
  const recordable = candidates.filter(canRecord);
  return recordable.find(canPlay) ?? recordable[0];
}

/** The recorder calls WebM with H.264 by the name of the wider format that WebM is a part of. */
export function recordingExtensionForMime(type: string): '.mp4' | '.webm' {
  return /^video\/mp4(;|\s|$)/i.test(type) ? '.mp4' : '.webm';
}

/** Bits a second for a picture of this size. */
export function screenRecorderBitrate(width: number, height: number): number {
  const even = (length: number) => Math.floor(length / 2) * 2;
  const pixels = even(width) * even(height);
  if (pixels >= 3840 * 2160) return 76_500_000;
  return pixels >= 2560 * 1440 ? 47_600_000 : 30_600_000;
}
