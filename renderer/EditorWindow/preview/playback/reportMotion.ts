import { findBridge } from '../../../../bridge/page';
import type { FilmMotion } from '../../../../bridge/records/filmMotion';
import type { PreviewView, PreviewViewStore } from '../previewView';

function findMotion({ scrubbed, isPlaying }: PreviewView): FilmMotion {
  if (scrubbed === 'dragged') return 'dragged';
  return scrubbed || isPlaying ? 'played' : 'still';
}

/**
 * Tells the main process how the film moves, which would stutter beside its work. Returns the way to stop.
 */
export function reportMotion(view: PreviewViewStore): () => void {
  let told: FilmMotion = 'still';
  const tell = (motion: FilmMotion) => {
    if (motion !== told) findBridge().setFilmMotion?.(motion);
    told = motion;
  };
  const stop = view.subscribe((state) => tell(findMotion(state)));
  return () => {
    stop();
    tell('still');
  };
}
