import type { AudioMuxOptions, EditedTrackSegment } from '../../bridge/records/nativeExport';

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

/**
 * Changes of speed are some milliseconds off, each time; with every piece brought to its exact
 * length the sound stays with the picture, however many there are.
 */
function cutPiece(piece: SoundPiece): string {
  const { startMs, endMs, speed = 1 } = piece;
  const seconds = (endMs - startMs) / speed / 1000;
  const fadeOutAt = Math.max(0, seconds - seamSeconds).toFixed(6);
  return [
    fillGaps,
    ...(changesSpeed(piece) ? [`atempo=${speed.toFixed(6)}`] : []),
    'apad',
    `atrim=duration=${seconds.toFixed(6)}`,
    // Where a piece has no sound at all its silence has no times, and all sound behind it would be lost.
    'asetpts=N/SR/TB',
    `afade=d=${seamSeconds}`,
    `afade=t=out:st=${fadeOutAt}:d=${seamSeconds}`,
  ].join();
}

/** Rounded times of two pieces that follow each other in the file differ by no more than this. */
const roundingMs = 2;

/**
 * Every piece is an input of its own, so that only what is heard is read. `firstMs` is where the file's
 * clock begins: a piece from before that starts with silence. So does one whose speed is changed, unless
 * the piece before it has played what comes then: nothing that was cut away may be heard.
 */
function openPiece(
  soundPath: string,
  piece: SoundPiece,
  before: SoundPiece | undefined,
  firstMs: number,
): string[] {
  const startMs = piece.startMs - (changesSpeed(piece) ? stretchLeadMs : 0);
  const isContinued = before && Math.abs(before.endMs - piece.startMs) <= roundingMs;
  const fromMs = Math.max(firstMs, isContinued ? startMs : piece.startMs);
  return [
    ...['-itsoffset', toSeconds(fromMs - startMs), '-ss', toSeconds(fromMs - firstMs)],
    // The silence before the sound counts, too.
    ...['-t', toSeconds(piece.endMs - startMs), '-i', soundPath],
  ];
}

/** Plays the inputs from the first one on one after another. */
function soundPiecesGraph(pieces: readonly SoundPiece[], first: number): string {
  const cut = pieces.map(
    (piece, index) => `[${first + index}:a]${cutPiece(piece)}[piece_${index}]`,
  );
  const all = pieces.map((_, index) => `[piece_${index}]`).join('');
  return [...cut, `${all}concat=n=${pieces.length}:v=0:a=1[aout]`].join(';');
}

/** The pieces to cut out of the source; empty when its sound is used whole. */
function findPieces(options: AudioMuxOptions): readonly SoundPiece[] {
  const { audioMode, trimSegments = [], editedTrackStrategy, editedTrackSegments = [] } = options;
  if (audioMode === 'trim-source') return trimSegments;
  const isEditedHere =
    audioMode === 'edited-track' && editedTrackStrategy === 'filtergraph-fast-path';
  return isEditedHere ? editedTrackSegments : [];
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
  const { audioMode, audioSourceCodec, audioSourceStartSec, editedAudioPath } = options;
  const isCopied =
    // Some players ignore that a sound is to begin later, so that silence is written before it.
    (audioMode === 'copy-source' &&
      !audioSourceStartSec &&
      isCopyCompatibleAudioCodec(audioSourceCodec)) ||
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
  const firstMs = 1000 * (options.audioSourceStartSec ?? 0);
  const delay = firstMs > 0 ? ['-itsoffset', toSeconds(firstMs)] : [];
  return [
    ...['-y', '-hide_banner', '-loglevel', 'error'],
    ...(videoPath === null ? [] : ['-i', videoPath]),
    ...(pieces.length > 0
      ? pieces.flatMap((piece, index) => openPiece(audioPath, piece, pieces[index - 1], firstMs))
      : [...delay, '-i', audioPath]),
    ...(videoPath === null ? [] : ['-map', '0:v:0', '-c:v', 'copy']),
    ...chooseSound(options, videoPath === null ? 0 : 1),
    ...[...limitLength(options), '-movflags', '+faststart', outputPath],
  ];
}
