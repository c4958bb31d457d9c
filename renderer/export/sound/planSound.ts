import {
  deriveClipsFromTrimRegions,
  getClipSourceEndMs,
  getClipSourceStartMs,
  getClipSpeed,
  sortByStartMs,
} from '../../mediaTiming/clips';
import { createOutputMapping, type PlayedStretch } from '../../mediaTiming/timeMapping';
import type { ClipRegion, Span } from '../../project/types';
import { levelGain, sourceTrackGain } from '../../scene/audio/audioGains';
import { buildAudioMixPlan } from '../../scene/audio/audioMixPlan';
import { getClipTrackSettings } from '../../scene/audio/clipTrackSettings';
import { sourceAudioTrackKind } from '../../scene/audio/sourceAudioPaths';
import { getOutputDurationMs, playStretchesOf } from '../../scene/media/playedFrames';
import { type AudioEdit, type AudioSource, getSourceDurationMs } from './audioEdit';

/** A part of a sound file, and where the output plays it. */
export interface SoundPiece {
  /** In the file; for a sound of the recording, on the recording's clock. */
  startMs: number;
  speed: number;
  gain: number;
  outputStartMs: number;
  /** In the output. */
  lengthMs: number;
}

/** One file with its pieces, which follow one another. */
export interface SoundTrack {
  path: string;
  kind: 'recording' | 'companion' | 'added';
  /** By how much a companion file starts after the recording, where that was noted. */
  startDelayMs?: number;
  pieces: SoundPiece[];
}

export interface SoundPlan {
  /** As long as the picture. */
  durationMs: number;
  tracks: SoundTrack[];
}

/** Output times are whole milliseconds; a step that comes from rounding must not be heard. */
const ROUNDING_MS = 2;

/** Joins what plays on without a break, so that no seam is heard where a clip was only split. */
function joinPieces(pieces: readonly SoundPiece[]): SoundPiece[] {
  const joined: SoundPiece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    const goesOn =
      last &&
      last.gain === piece.gain &&
      last.speed === piece.speed &&
      Math.abs(last.startMs + last.lengthMs * last.speed - piece.startMs) <= ROUNDING_MS &&
      Math.abs(last.outputStartMs + last.lengthMs - piece.outputStartMs) <= ROUNDING_MS;
    if (goesOn) last.lengthMs = piece.outputStartMs + piece.lengthMs - last.outputStartMs;
    else joined.push({ ...piece });
  }
  return joined.filter(({ lengthMs }) => lengthMs > 0.5);
}

/** Cuts a played stretch where another clip begins to show the recording. */
function* splitByClip(
  stretch: PlayedStretch,
  clips: readonly ClipRegion[],
): Generator<Span & { clip: ClipRegion | null }> {
  const showing = clips.filter(
    (clip) =>
      getClipSourceStartMs(clip) < stretch.endMs && getClipSourceEndMs(clip) > stretch.startMs,
  );
  const edges = showing
    .flatMap((clip) => [getClipSourceStartMs(clip), getClipSourceEndMs(clip)])
    .filter((ms) => stretch.startMs < ms && ms < stretch.endMs)
    .sort((a, b) => a - b);
  let startMs = stretch.startMs;
  for (const endMs of [...edges, stretch.endMs]) {
    if (endMs <= startMs) continue;
    const clip = showing.find(
      (candidate) =>
        getClipSourceStartMs(candidate) <= startMs && startMs < getClipSourceEndMs(candidate),
    );
    yield { startMs, endMs, clip: clip ?? null };
    startMs = endMs;
  }
}

function planRecordedSound(
  edit: AudioEdit,
  source: AudioSource,
  stretches: readonly PlayedStretch[],
  clips: readonly ClipRegion[],
): SoundTrack[] {
  const mix = buildAudioMixPlan(edit.videoUrl, edit.sourceAudioFallbackPaths ?? []);
  const levels = {
    sourceAudioTrackSettingsByClip: edit.sourceAudioTrackSettingsByClip ?? {},
    defaultSourceAudioTrackSettings: edit.defaultSourceAudioTrackSettings ?? {},
  };
  const parts = stretches.flatMap((stretch) =>
    [...splitByClip(stretch, clips)].map((span) => ({ ...span, stretch })),
  );
  const planTrack = (trackId: typeof mix.embeddedTrackId): SoundPiece[] =>
    joinPieces(
      parts
        .filter(({ clip }) => !clip?.muted)
        .map(({ startMs, endMs, clip, stretch: { speed, ...stretch } }) => ({
          startMs,
          speed,
          gain: sourceTrackGain(getClipTrackSettings(levels, clip?.id ?? null), trackId, 2),
          outputStartMs: stretch.outputStartMs + (startMs - stretch.startMs) / speed,
          lengthMs: (endMs - startMs) / speed,
        })),
    );
  const own: SoundTrack = {
    path: edit.videoUrl,
    kind: 'recording',
    pieces: planTrack(mix.embeddedTrackId),
  };
  const companions = mix.playbackPaths.map(
    (path): SoundTrack => ({
      path,
      kind: 'companion',
      startDelayMs: edit.sourceAudioFallbackStartDelayMsByPath?.[path],
      pieces: planTrack(sourceAudioTrackKind(path)),
    }),
  );
  return mix.includeEmbeddedInExport && source.hasAudio ? [own, ...companions] : companions;
}

const sortByOutput = (pieces: readonly SoundPiece[]) =>
  [...pieces].sort((a, b) => a.outputStartMs - b.outputStartMs);

/**
 * An added sound lies on the timeline. It is cut where the clips under it end, and each piece goes
 * where its clip lies in the output.
 */
function planAddedSound(edit: AudioEdit, clips: readonly ClipRegion[]): SoundTrack[] {
  const { sourceMsToOutputMs } = createOutputMapping(clips, edit.speedRegions);
  const outputAt = (clip: ClipRegion, timelineMs: number) =>
    sourceMsToOutputMs(
      getClipSourceStartMs(clip) + (timelineMs - clip.startMs) * getClipSpeed(clip),
    );
  return sortByStartMs(edit.audioRegions ?? []).map((region) => ({
    path: region.audioPath,
    kind: 'added',
    pieces: joinPieces(
      // The output plays the clips in the order of the recording.
      sortByOutput(
        clips.flatMap((clip) => {
          const startMs = Math.max(clip.startMs, region.startMs);
          const endMs = Math.min(clip.endMs, region.endMs);
          if (startMs >= endMs) return [];
          const outputStartMs = outputAt(clip, startMs);
          return {
            startMs: startMs - region.startMs,
            speed: 1,
            gain: levelGain(region, 1),
            outputStartMs,
            lengthMs: Math.min(endMs - startMs, outputAt(clip, clip.endMs) - outputStartMs),
          };
        }),
      ),
    ),
  }));
}

/** Everything that is heard in an export, and when. */
export function planSound(edit: AudioEdit, source: AudioSource): SoundPlan {
  const sourceDurationMs = getSourceDurationMs(source);
  const { trimRegions = [], speedRegions = [], clipRegions = [] } = edit;
  const clips = sortByStartMs(
    clipRegions.length > 0
      ? clipRegions
      : deriveClipsFromTrimRegions(trimRegions, sourceDurationMs),
  );
  const stretches = playStretchesOf(sourceDurationMs / 1000, trimRegions, speedRegions);
  const tracks = [
    ...planRecordedSound(edit, source, stretches, clips),
    ...planAddedSound(edit, clips),
  ];
  return {
    durationMs: getOutputDurationMs(stretches),
    tracks: tracks.filter(({ pieces }) => pieces.length > 0),
  };
}
