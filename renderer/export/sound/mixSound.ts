import { errorMessage } from '../../../bridge/errorMessage';
import { describeExportFailure } from '../../../bridge/exportFailures';
import { getCompanionAudioStartDelaySeconds } from '../../mediaTiming/mediaTime';
import { Limiter, LOUDEST_RAISED } from '../../scene/audio/Limiter';
import type { Stereo } from '../../scene/audio/stereo';
import { nameMediaFile } from '../../scene/media/mediaReferences';
import { findMissingGain, type Loudness, readLoudness } from './measureLoudness';
import type { SoundLevel, SoundPiece, SoundPlan, SoundTrack } from './planSound';
import { EXPORT_AUDIO_SAMPLE_RATE, SoundFile } from './SoundFile';
import { TimeStretcher } from './TimeStretcher';

/** A second at a time: short enough to be cancelled, long enough to be quick. */
const BLOCK_SAMPLES = EXPORT_AUDIO_SAMPLE_RATE;
/** A waveform that breaks off, or changes its level at once, would be heard as a click. */
const SEAM_SAMPLES = 0.005 * EXPORT_AUDIO_SAMPLE_RATE;

export const countSamples = (ms: number) => Math.round((ms * EXPORT_AUDIO_SAMPLE_RATE) / 1000);

async function openTrack(track: SoundTrack): Promise<SoundFile> {
  try {
    return await SoundFile.open(track.path);
  } catch (cause) {
    throw describeFailure(track, cause);
  }
}

/**
 * A missing sound fails the export, because the user would notice it only when watching the film.
 */
function describeFailure({ path, kind }: SoundTrack, cause: unknown): Error {
  const what =
    kind === 'recording'
      ? 'The recording’s sound can’t be read'
      : describeExportFailure('soundFile', { name: nameMediaFile(path) });
  return new Error(`${what}: ${errorMessage(cause)}`, { cause });
}

/** Plays the pieces of one file, which is open only while it sounds. */
class TrackPlayer {
  private file: SoundFile | null = null;
  private loudness: Promise<Loudness> | null = null;
  private readonly stretchers = new Map<SoundPiece, TimeStretcher>();

  constructor(
    private readonly track: SoundTrack,
    private readonly recordingSeconds: number,
  ) {}

  /** Adds what sounds from this sample of the output on. */
  async addTo(block: Stereo, blockStart: number): Promise<void> {
    const blockEnd = blockStart + block[0].length;
    for (const piece of this.track.pieces) {
      const start = countSamples(piece.outputStartMs);
      const end = countSamples(piece.outputStartMs + piece.lengthMs);
      const from = Math.max(start, blockStart);
      const count = Math.min(end, blockEnd) - from;
      if (count <= 0) continue;
      this.file ??= await openTrack(this.track);
      const gains = await this.shapeGain(piece, from, count);
      const samples = await this.readPiece(this.file, piece, from - start, count);
      for (let channel = 0; channel < 2; channel++) {
        const [mixed, added] = [block[channel]!, samples[channel]!];
        for (let i = 0; i < count; i++) mixed[from - blockStart + i]! += gains[i]! * added[i]!;
      }
    }
    const isOver = this.track.pieces.every(
      ({ outputStartMs, lengthMs }) => countSamples(outputStartMs + lengthMs) <= blockEnd,
    );
    if (isOver) this.close();
  }

  close(): void {
    this.file?.close();
    this.file = null;
    this.stretchers.clear();
  }

  /** What each sample is multiplied with, from one of the output on. */
  private async shapeGain(piece: SoundPiece, from: number, count: number): Promise<Float32Array> {
    const gains = new Float32Array(count);
    const pieceEnd = countSamples(piece.outputStartMs + piece.lengthMs);
    let before = 0;
    for (const [index, level] of piece.levels.entries()) {
      const next = piece.levels[index + 1];
      const start = countSamples(level.outputStartMs);
      const end = next ? countSamples(next.outputStartMs) : pieceEnd;
      const gain = await this.findGain(level);
      for (let i = Math.max(0, start - from); i < Math.min(count, end - from); i++) {
        const share = Math.min(1, (from + i - start) / SEAM_SAMPLES);
        gains[i] = before + (gain - before) * share;
      }
      before = gain;
    }
    for (let i = Math.max(0, pieceEnd - SEAM_SAMPLES - from); i < count; i++) {
      gains[i]! *= (pieceEnd - from - i) / SEAM_SAMPLES;
    }
    return gains;
  }

  private async findGain({ gain, normalizedOver }: SoundLevel): Promise<number> {
    if (!normalizedOver) return gain;
    const { path, startDelayMs } = this.track;
    this.loudness ??= readLoudness(path);
    return gain * findMissingGain(await this.loudness, normalizedOver, startDelayMs);
  }

  private async readPiece(
    file: SoundFile,
    piece: SoundPiece,
    offset: number,
    count: number,
  ): Promise<Stereo> {
    const pieceStart = countSamples(piece.startMs - this.getStartDelayMs(file));
    try {
      if (piece.speed === 1) return await file.read(pieceStart + offset, count);
      const pieceEnd = pieceStart + countSamples(piece.lengthMs * piece.speed);
      const stretcher =
        this.stretchers.get(piece) ?? new TimeStretcher(file, pieceStart, pieceEnd, piece.speed);
      this.stretchers.set(piece, stretcher);
      return await stretcher.read(count);
    } catch (cause) {
      throw describeFailure(this.track, cause);
    }
  }

  private getStartDelayMs(file: SoundFile): number {
    const { kind, startDelayMs } = this.track;
    if (kind !== 'sidecar') return 0;
    return (
      1000 * getCompanionAudioStartDelaySeconds(this.recordingSeconds, file.duration, startDelayMs)
    );
  }
}

/**
 * Called before the pictures are drawn, so that a missing sound isn't found after an hour of
 * drawing. The recording itself is there, but only a mix needs its sound decoded.
 */
export async function checkSounds({ tracks }: SoundPlan, isMixed: boolean): Promise<void> {
  for (const track of tracks) {
    if (track.kind !== 'recording' || isMixed) (await openTrack(track)).close();
  }
}

const isRaised = (tracks: readonly SoundTrack[]) =>
  tracks.some(({ pieces }) =>
    pieces.some(({ levels }) => levels.some(({ normalizedOver }) => normalizedOver)),
  );

/** The sound of an export from its start to its end, block by block. */
export async function* mixSound(
  { tracks, durationMs }: SoundPlan,
  recordingSeconds: number,
): AsyncGenerator<Stereo, void, undefined> {
  const players = tracks.map((track) => new TrackPlayer(track, recordingSeconds));
  const total = countSamples(durationMs);
  const limiter = new Limiter(isRaised(tracks) ? LOUDEST_RAISED : undefined);
  try {
    for (let start = 0; start < total; start += BLOCK_SAMPLES) {
      const count = Math.min(BLOCK_SAMPLES, total - start);
      const block: Stereo = [new Float32Array(count), new Float32Array(count)];
      for (const player of players) await player.addTo(block, start);
      const limited = limiter.push(block);
      if (limited) yield limited;
    }
    const last = limiter.push(null);
    if (last) yield last;
  } finally {
    for (const player of players) player.close();
  }
}
