/** A track sends no event when `stop` is called, only when the capture ends by itself. */
export function whenEnded(track: MediaStreamTrack, release: () => void): void {
  const stop = track.stop.bind(track);
  track.stop = () => {
    stop();
    release();
  };
  track.addEventListener('ended', release);
}
