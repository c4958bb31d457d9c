import { sortByStartMs } from '../../mediaTiming/clips';
import { getFilmDurationMs, timelineSpanToOutput } from '../../mediaTiming/film';
import { clamp } from '../../project/clamp';
import type { SourceTrackLevel, Span } from '../../project/types';
import { buildAudioMixPlan } from '../../scene/audio/audioMixPlan';
import { getClipTrackSettings } from '../../scene/audio/clipTrackSettings';
import { listClipSpans, listPlayedSpans } from '../../scene/audio/playedSpans';
import { sourceAudioTrackKind } from '../../scene/audio/sourceAudioPaths';
import type { AudioEdit, AudioSource } from './audioEdit';

/** A part of a sound file, and where the output plays it. */
export interface SoundPiece {
  /** In the file; for a sound of the recording, on the recording's clock. */
  startMs: number;
  speed: number;
  outputStartMs: number;
  /** In the output. */
  lengthMs: number;
  /** In the order in which they are heard; the first one begins with the piece. */
  levels: SoundLevel[];
}

/** How loud a piece is from a moment of the output on. */
export interface SoundLevel {
  outputStartMs: number;
  gain: number;
  /**
   * It is also raised as far as these stretches lack loudness, which has to be measured. They are where
   * `startMs` of the piece is.
   */
  normalizedOver?: readonly Span[];
}

/** One file with its pieces, which follow one another. */
export interface SoundTrack {
  path: string;
  kind: 'recording' | 'sidecar' | 'added';
  /** By how much a sidecar starts after the recording, where that was noted. */
  startDelayMs?: number;
  pieces: SoundPiece[];
}

export interface SoundPlan {
  /** As long as the picture. */
  durationMs: number;
  tracks: SoundTrack[];
}

const readLevel = (
  { volume, normalize }: SourceTrackLevel = { volume: 1, normalize: false },
  played: readonly Span[],
) => ({
  gain: Number.isFinite(volume) ? clamp(volume, 0, 1) : 1,
  ...(normalize && { normalizedOver: played }),
});

/** Output times are whole milliseconds; a step that comes from rounding must not be heard. */
const ROUNDING_MS = 2;

/**
 * Joins what plays on without a break, so that no seam is heard where a clip was only split, also when
 * one part is louder.
 */
function joinPieces(pieces: readonly SoundPiece[]): SoundPiece[] {
  const joined: SoundPiece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    const goesOn =
      last &&
      last.speed === piece.speed &&
      Math.abs(last.startMs + last.lengthMs * last.speed - piece.startMs) <= ROUNDING_MS &&
      Math.abs(last.outputStartMs + last.lengthMs - piece.outputStartMs) <= ROUNDING_MS;
    if (goesOn) {
      last.lengthMs = piece.outputStartMs + piece.lengthMs - last.outputStartMs;
      last.levels = joinLevels([...last.levels, ...piece.levels]);
    } else joined.push({ ...piece });
  }
  return joined.filter(({ lengthMs }) => lengthMs > 0.5);
}

const joinLevels = (levels: readonly SoundLevel[]) =>
  levels.filter(({ gain, normalizedOver }, index) => {
    const last = levels[index - 1];
    return last?.gain !== gain || last.normalizedOver !== normalizedOver;
  });

function planRecordedSound(edit: AudioEdit, source: AudioSource): SoundTrack[] {
  const mix = buildAudioMixPlan(edit.videoUrl, edit.sourceAudioFallbackPaths ?? []);
  const levels = {
    sourceAudioTrackSettingsByClip: edit.sourceAudioTrackSettingsByClip ?? {},
    defaultSourceAudioTrackSettings: edit.defaultSourceAudioTrackSettings ?? {},
  };
  const planTrack = (trackId: typeof mix.embeddedTrackId): SoundPiece[] =>
    joinPieces(
      edit.film.stretches
        .filter(({ clip }) => !clip.muted)
        .map(({ startMs, endMs, speed, outputStartMs, clip }) => ({
          startMs,
          speed,
          outputStartMs,
          lengthMs: (endMs - startMs) / speed,
          levels: [
            {
              outputStartMs,
              ...readLevel(
                getClipTrackSettings(levels, clip.id)[trackId],
                listClipSpans(edit.film, clip),
              ),
            },
          ],
        })),
    );
  const own: SoundTrack = {
    path: edit.videoUrl,
    kind: 'recording',
    pieces: planTrack(mix.embeddedTrackId),
  };
  const sidecars = mix.playbackPaths.map(
    (path): SoundTrack => ({
      path,
      kind: 'sidecar',
      startDelayMs: edit.sourceAudioFallbackStartDelayMsByPath?.[path],
      pieces: planTrack(sourceAudioTrackKind(path)),
    }),
  );
  return mix.includeEmbeddedInExport && source.hasAudio ? [own, ...sidecars] : sidecars;
}

/**
 * An added sound begins where the film comes to it and plays on over all joints: music that jumped with
 * the picture would stumble at every cut, and a voiceover would lose words.
 */
function planAddedSound({ film, audioRegions = [] }: AudioEdit): SoundTrack[] {
  return sortByStartMs(audioRegions).map((region) => {
    const { startMs: outputStartMs, endMs } = timelineSpanToOutput(film, region);
    const lengthMs = endMs - outputStartMs;
    const level = { outputStartMs, ...readLevel(region, listPlayedSpans(region)) };
    const piece = { startMs: 0, speed: 1, outputStartMs, lengthMs, levels: [level] };
    return { path: region.audioPath, kind: 'added', pieces: lengthMs > 0 ? [piece] : [] };
  });
}

/** Everything that is heard in an export, and when. */
export function planSound(edit: AudioEdit, source: AudioSource): SoundPlan {
  const tracks = [...planRecordedSound(edit, source), ...planAddedSound(edit)];
  return {
    durationMs: getFilmDurationMs(edit.film),
    tracks: tracks.filter(({ pieces }) => pieces.length > 0),
  };
}
