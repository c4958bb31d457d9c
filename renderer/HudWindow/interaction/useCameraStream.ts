/*
 * Keeps one camera stream open while it is wanted and mirrors it into the registered video
 * elements. The stream and the elements live in refs, so a change to either updates the videos
 * directly and renders nothing. Either may come first: show passes a new stream to the present
 * videos, and setVideo gives a new video the present stream.
 */
import { useCallback, useEffect, useMemo, useRef } from 'react';
import { cameraConstraints } from '../devices/cameraConstraints';

function attach(video: HTMLVideoElement | null, stream: MediaStream | null): void {
  // Setting the same stream again would reload the video, so a repeated call does nothing.
  if (!video || video.srcObject === stream) return;
  video.srcObject = stream;
  if (stream) video.play().catch(() => {});
  else video.pause();
}

const stopTracks = (stream: MediaStream | null) => {
  for (const track of stream?.getTracks() ?? []) track.stop();
};

/** One small camera stream while it is wanted, shown by up to two video elements. */
export function useCameraStream(wanted: boolean, deviceId: string | undefined) {
  const streamRef = useRef<MediaStream | null>(null);
  const videosRef = useRef<{ [place in 'popover' | 'floating']?: HTMLVideoElement | null }>({});

  const show = useCallback((stream: MediaStream | null) => {
    streamRef.current = stream;
    for (const video of Object.values(videosRef.current)) attach(video, stream);
  }, []);

  useEffect(() => {
    if (!wanted) return;
    let hasEnded = false;
    let isOpening = false;
    /** Also when a camera that was unplugged has come back. */
    const openMissing = async () => {
      // A stream stops being active once its tracks have ended, so a later devicechange opens the
      // camera anew. isOpening keeps a burst of events from asking twice.
      if (isOpening || streamRef.current?.active) return;
      isOpening = true;
      // Without the camera the previews stay empty.
      const stream = await navigator.mediaDevices
        .getUserMedia(cameraConstraints(deviceId))
        .catch(() => null);
      isOpening = false;
      // After the cleanup, streamRef may already belong to the next run, so a late stream is only
      // stopped and never shown.
      if (hasEnded) stopTracks(stream);
      else show(stream);
    };
    navigator.mediaDevices.addEventListener('devicechange', openMissing);
    void openMissing();
    return () => {
      hasEnded = true;
      navigator.mediaDevices.removeEventListener('devicechange', openMissing);
      // Read before show(null) empties the ref, or the tracks could no longer be stopped.
      const stream = streamRef.current;
      show(null);
      stopTracks(stream);
    };
  }, [wanted, deviceId, show]);

  const setVideo = useCallback((place: 'popover' | 'floating', video: HTMLVideoElement | null) => {
    videosRef.current[place] = video;
    attach(video, streamRef.current);
  }, []);
  return useMemo(
    () => ({
      setWebcamPreviewNode: (video: HTMLVideoElement | null) => setVideo('popover', video),
      setRecordingWebcamPreviewNode: (video: HTMLVideoElement | null) =>
        setVideo('floating', video),
    }),
    [setVideo],
  );
}
