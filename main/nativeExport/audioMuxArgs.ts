import type { AudioMuxOptions, EditedTrackSegment } from '../../bridge/records/nativeExport';
import { inputArgs } from '../ffmpeg/inputArgs';

type SoundPiece = Omit<EditedTrackSegment, 'speed'> & { speed?: number };

const toSeconds = (ms: number) => (ms / 1000).toFixed(3);

/** Of sound that was encoded for an MP4 file already. */
export const encodedSoundExtension = '.m4a';

/** Codecs that an MP4 file can hold, as FFmpeg and browsers name them. */
function isCopyCompatibleAudioCodec(codec = ''): boolean {
  return /aac|mp4a|mpeg-4 audio|mp3|alac/i.test(codec);
}

/**
 * Recorded sound starts a little after its picture, and misses what was lost on the way. That has to
 * be filled with silence, or everything behind it would come too early.
 */
const fillGaps = 'aresample=async=1:first_pts=0';

/** A waveform that breaks off where two pieces meet would be heard as a click. */
const seamSeconds = 0.005;

/**
 * By so much a changed speed makes the beginning of a sound early, in the file's own time: nearly half of
 * the parts that FFmpeg puts together anew.
 */
const stretchLeadMs = 18;

const changesSpeed = ({ speed = 1 }: SoundPiece) => Math.abs(speed - 1) > 0.0005;

/** Rounded times of two pieces that follow each other in the file differ by no more than this. */
const roundingMs = 2;

interface PlacedPiece extends SoundPiece {
  /** What is heard of the file, and the silence before it. */
  fromMs: number;
  silenceMs: number;
}

/**
 * A piece whose speed is changed starts with silence, unless the piece before it has played what comes then:
 * nothing that was cut away may be heard.
 */
function placePiece(piece: SoundPiece, before: SoundPiece | undefined): PlacedPiece {
  const startMs = piece.startMs - (changesSpeed(piece) ? stretchLeadMs : 0);
  const isContinued = before && Math.abs(before.endMs - piece.startMs) <= roundingMs;
  const fromMs = Math.max(0, isContinued ? startMs : piece.startMs);
  return { ...piece, fromMs, silenceMs: fromMs - startMs };
}

/**
 * Changes of speed are some milliseconds off, each time; with every piece brought to its exact
 * length the sound stays with the picture, however many there are.
 */
function cutPiece(piece: PlacedPiece): string {
  const { startMs, endMs, fromMs, silenceMs, speed = 1 } = piece;
  const seconds = (endMs - startMs) / speed / 1000;
  const fadeOutAt = Math.max(0, seconds - seamSeconds).toFixed(6);
  return [
    fillGaps,
    `atrim=duration=${toSeconds(endMs - fromMs)}`,
    // An offset of the input would do, too, but fill that time with sound from before the place.
    ...(silenceMs > 0 ? [`adelay=${silenceMs.toFixed(3)}:all=1`] : []),
    ...(changesSpeed(piece) ? [`atempo=${speed.toFixed(6)}`] : []),
    'apad',
    `atrim=duration=${seconds.toFixed(6)}`,
    // Where a piece has no sound at all its silence has no times, and all sound behind it would be lost.
    'asetpts=N/SR/TB',
    `afade=d=${seamSeconds}`,
    `afade=t=out:st=${fadeOutAt}:d=${seamSeconds}`,
  ].join();
}

/** By the file's own clock, as the picture is read; FFmpeg would begin to count at the file's first moment. */
const openSound = (path: string, ...options: string[]) => [
  ...['-seek_timestamp', '1', ...options, ...inputArgs(path)],
];

/** Every piece is an input of its own, so that only what is heard is read. */
function openPiece(soundPath: string, { fromMs }: PlacedPiece): string[] {
  // Looking for the start of a file, FFmpeg loses its first sound.
  return fromMs > 0 ? openSound(soundPath, '-ss', toSeconds(fromMs)) : openSound(soundPath);
}

/** Plays the inputs from the first one on one after another. */
function soundPiecesGraph(pieces: readonly PlacedPiece[], first: number): string {
  const cut = pieces.map(
    (piece, index) => `[${first + index}:a]${cutPiece(piece)}[piece_${index}]`,
  );
  const all = pieces.map((_, index) => `[piece_${index}]`).join('');
  return [...cut, `${all}concat=n=${pieces.length}:v=0:a=1[aout]`].join(';');
}

/** The pieces to cut out of the source; empty when its sound is used whole. */
function findPieces(options: AudioMuxOptions): readonly PlacedPiece[] {
  const { audioMode, trimSegments = [], editedTrackStrategy, editedTrackSegments = [] } = options;
  const isEditedHere =
    audioMode === 'edited-track' && editedTrackStrategy === 'filtergraph-fast-path';
  const edited: readonly SoundPiece[] = isEditedHere ? editedTrackSegments : [];
  const pieces = audioMode === 'trim-source' ? trimSegments : edited;
  return pieces.map((piece, index) => placePiece(piece, pieces[index - 1]));
}

const channelKilobits = 96;

/** Surround sound would be grainy with the bits of stereo. */
function encodeSound({ audioSourceChannels = 2 }: AudioMuxOptions): string[] {
  return ['-c:a', 'aac', '-b:a', `${channelKilobits * Math.max(2, audioSourceChannels)}k`];
}

/** `first` is the first input with sound. */
function chooseSound(options: AudioMuxOptions, first: number): string[] {
  const encode = encodeSound(options);
  const pieces = findPieces(options);
  if (pieces.length > 0) {
    return ['-filter_complex', soundPiecesGraph(pieces, first), '-map', '[aout]', ...encode];
  }
  const { audioMode, audioSourceCodec, editedAudioPath } = options;
  const isCopied =
    (audioMode === 'copy-source' && isCopyCompatibleAudioCodec(audioSourceCodec)) ||
    (audioMode === 'edited-track' && editedAudioPath?.endsWith(encodedSoundExtension));
  const sound = isCopied ? ['-c:a', 'copy'] : ['-af', fillGaps, ...encode];
  return ['-map', `${first}:a:0`, ...sound];
}

function limitLength({ audioMode, outputDurationSec }: AudioMuxOptions): string[] {
  if (outputDurationSec) return ['-t', outputDurationSec.toFixed(3)];
  return audioMode === 'copy-source' ? [] : ['-shortest'];
}

/** Copies the picture of the first file, if there is one, and takes the sound from the second. */
export function buildAudioMuxArgs(
  videoPath: string | null,
  audioPath: string,
  outputPath: string,
  options: AudioMuxOptions,
): string[] {
  const pieces = findPieces(options);
  return [
    ...['-y', '-hide_banner', '-loglevel', 'error'],
    ...(videoPath === null ? [] : inputArgs(videoPath)),
    ...(pieces.length > 0
      ? pieces.flatMap((piece) => openPiece(audioPath, piece))
      : openSound(audioPath)),
    ...(videoPath === null ? [] : ['-map', '0:v:0', '-c:v', 'copy']),
    ...chooseSound(options, videoPath === null ? 0 : 1),
    // By the name of a file with only sound, FFmpeg would choose a format that can't hold MP3.
    ...[...limitLength(options), '-movflags', '+faststart', '-f', 'mp4', outputPath],
  ];
}
