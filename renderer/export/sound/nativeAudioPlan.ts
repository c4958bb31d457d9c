import type {
  AudioMuxOptions,
  AudioTrimSegment,
  EditedTrackSegment,
} from '../../../bridge/records/nativeExport';
import { resolveLocalMediaPath } from '../../scene/media/mediaReferences';
import { type AudioEdit, type AudioSource, getSourceDurationMs } from './audioEdit';
import { planSound, type SoundTrack } from './planSound';

interface AudioFile {
  audioSourcePath: string;
  /**
   * Known only for the recording itself, not for the files beside it, and missing where the sound can't
   * be taken over as it is.
   */
  audioSourceCodec?: string;
  audioSourceChannels?: number;
}

/** How an export gets its sound: from one file as it is or cut by FFmpeg, or mixed by the editor. */
export type NativeAudioPlan =
  | { audioMode: 'none' }
  | ({ audioMode: 'copy-source' } & AudioFile)
  | ({ audioMode: 'trim-source'; trimSegments: AudioTrimSegment[] } & AudioFile)
  | ({
      audioMode: 'edited-track';
      strategy: 'filtergraph-fast-path';
      /** Hz. */
      audioSourceSampleRate: number;
      editedTrackSegments: EditedTrackSegment[];
    } & AudioFile)
  | { audioMode: 'edited-track'; strategy: 'offline-render-fallback' };

const MIX: NativeAudioPlan = { audioMode: 'edited-track', strategy: 'offline-render-fallback' };

/** The speeds that FFmpeg changes to in one step. */
const isFastPathSpeed = (speed: number) => speed >= 0.5 && speed <= 2;

/**
 * FFmpeg opens the file once for each piece, and can't open many more. The editor's own mix has no
 * such limit.
 */
const MOST_PIECES = 24;

/** Players put a sound that begins so little late where it belongs, or nobody notices. */
const UNNOTICED_SECONDS = 0.01;

/** What lies before a late sound has to be written as silence: a copy would begin at once. */
const startsLate = ({ audioStartTime = 0 }: AudioSource) => audioStartTime > UNNOTICED_SECONDS;

/** Whether the pieces sound without a pause, so that they only have to be put one after another. */
function fillsOutput({ pieces }: SoundTrack, durationMs: number): boolean {
  let outputMs = 0;
  for (const piece of pieces) {
    if (Math.abs(piece.outputStartMs - outputMs) > 1) return false;
    outputMs = piece.outputStartMs + piece.lengthMs;
  }
  return Math.abs(durationMs - outputMs) <= 1;
}

export function buildNativeAudioPlan(edit: AudioEdit, source: AudioSource): NativeAudioPlan {
  const { tracks, durationMs } = planSound(edit, source);
  const [track] = tracks;
  if (!track) return { audioMode: 'none' };

  const audioSourcePath = resolveLocalMediaPath(track.path);
  const isOneFileAsItIs =
    tracks.length === 1 &&
    // Without a noted delay, it is worked out from the length of the file.
    (track.kind === 'recording' || track.startDelayMs === 0) &&
    track.pieces.length <= MOST_PIECES &&
    track.pieces.every(({ levels }) =>
      levels.every(({ gain, normalizedOver }) => gain === 1 && !normalizedOver),
    ) &&
    fillsOutput(track, durationMs);
  if (!isOneFileAsItIs || audioSourcePath === null) return MIX;

  const isRecording = track.kind === 'recording';
  const file: AudioFile = {
    audioSourcePath,
    ...(isRecording && {
      audioSourceCodec: startsLate(source) ? undefined : source.audioCodec,
      audioSourceChannels: source.audioChannels,
    }),
  };
  const segments = track.pieces.map(({ startMs, lengthMs, speed }) => ({
    startMs,
    endMs: startMs + lengthMs * speed,
    speed,
  }));
  if (segments.some(({ speed }) => speed !== 1)) {
    const audioSourceSampleRate = isRecording ? source.audioSampleRate : 48_000;
    if (!audioSourceSampleRate || !segments.every(({ speed }) => isFastPathSpeed(speed))) {
      return MIX;
    }
    return {
      audioMode: 'edited-track',
      strategy: 'filtergraph-fast-path',
      ...file,
      audioSourceSampleRate,
      editedTrackSegments: segments,
    };
  }
  const [first] = segments;
  const isWhole =
    segments.length === 1 && first!.startMs < 1 && getSourceDurationMs(source) - first!.endMs < 1;
  return isWhole
    ? { audioMode: 'copy-source', ...file }
    : {
        audioMode: 'trim-source',
        ...file,
        trimSegments: segments.map(({ startMs, endMs }) => ({ startMs, endMs })),
      };
}

export type EditedAudio = Required<Pick<AudioMuxOptions, 'editedAudioPath'>>;

/** The plan as the main process gets it; a mix comes with the sound that the editor has rendered. */
export function toAudioMuxOptions(
  plan: NativeAudioPlan,
  { outputDurationSec, editedAudio }: { outputDurationSec?: number; editedAudio?: EditedAudio },
): AudioMuxOptions {
  const { audioMode } = plan;
  if (audioMode !== 'edited-track') return { ...plan, outputDurationSec };
  const { strategy, ...options } = plan;
  return { ...options, ...editedAudio, editedTrackStrategy: strategy, outputDurationSec };
}
