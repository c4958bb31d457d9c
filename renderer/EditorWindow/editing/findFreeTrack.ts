import type { Span } from '../../project/types';
import { doSpansOverlap } from './overClips';

/** The first track on which the span is free; null when the wanted one is taken. */
export function findFreeTrack(
  regions: readonly (Span & { trackIndex?: number })[],
  span: Span,
  wantedTrack?: number,
): number | null {
  const isFree = (track: number) =>
    !regions.some((region) => (region.trackIndex ?? 0) === track && doSpansOverlap(region, span));
  if (wantedTrack !== undefined && Number.isFinite(wantedTrack)) {
    const track = Math.max(0, Math.floor(wantedTrack));
    return isFree(track) ? track : null;
  }
  let track = 0;
  while (!isFree(track)) track++;
  return track;
}

/** On the track that it has, if it is free there. */
export function putOnFreeTrack<Placed extends Span & { trackIndex?: number }>(
  region: Placed,
  others: readonly (Span & { trackIndex?: number })[],
): Placed & { trackIndex: number } {
  const trackIndex =
    findFreeTrack(others, region, region.trackIndex) ?? findFreeTrack(others, region)!;
  return { ...region, trackIndex };
}
