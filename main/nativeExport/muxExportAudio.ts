/*
 * Runs FFmpeg to join a sound to a finished video, or to make the sound alone. Both ways go
 * through runMux, which checks the numbers, finds a sound file that may be used, runs the program
 * and removes its output after a failure or a cancel. The silent video is deleted only after
 * runMux has succeeded, so a failed attempt leaves it in place.
 */
import { basename, dirname, extname, join } from 'node:path';
import { describeExportFailure } from '../../bridge/exportFailures';
import type {
  AudioMuxMetrics,
  AudioMuxOptions,
  AudioTrimSegment,
  EditedTrackSegment,
} from '../../bridge/records/nativeExport';
import type { MainContext } from '../context';
import { type FfmpegRun, type FfmpegRunResult, runFfmpegProcess } from '../ffmpeg/ffmpegProcess';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { buildAudioMuxArgs } from './audioMuxArgs';
import { deleteFileQuietly, type ManagedExportTemps } from './managedExportTemps';
import { createMuxProgressParser, type MuxProgress } from './muxProgress';

interface MuxedAudio {
  /** The video itself when it needs no sound. */
  outputPath: string;
  metrics: AudioMuxMetrics;
}

interface MuxControls {
  run?: FfmpegRun;
  onProgress?: (progress: MuxProgress) => void;
}

export interface AudioMuxer {
  /** Gives an exported video its sound. The silent video goes once there is one with sound. */
  muxExportAudio(
    videoPath: string,
    options?: AudioMuxOptions,
    controls?: MuxControls,
  ): Promise<MuxedAudio>;
  /** Makes the same sound for a video that is still being drawn. */
  prepareSound(outputPath: string, options: AudioMuxOptions, controls?: MuxControls): Promise<void>;
}

/**
 * The limit for steps that report no progress, such as moving the index of a large file to its
 * front.
 */
const patienceMs = 15 * 60 * 1000;
/**
 * Progress goes to standard output twice a second, for the parser. The usual status line is turned
 * off, which keeps it out of the standard error text that failures quote.
 */
const reportEveryStep = ['-stats_period', '0.5', '-progress', 'pipe:1', '-nostats'];

/**
 * An empty span is refused too, because the end must lie after the start.
 */
const isSpan = ({ startMs, endMs }: AudioTrimSegment) =>
  Number.isFinite(startMs) && Number.isFinite(endMs) && startMs >= 0 && endMs > startMs;
/**
 * A piece must last more than half a millisecond: 1000 to 1000.4 is refused, 1000 to 1001 passes.
 * A speed that is NaN fails both comparisons.
 */
const isEditedPiece = (piece: EditedTrackSegment) =>
  isSpan(piece) && piece.endMs - piece.startMs > 0.5 && piece.speed >= 0.5 && piece.speed <= 2;

/**
 * An edited track without a strategy counts as one with a file; only the fast path builds its
 * sound from the source.
 */
const hasEditedFile = ({ audioMode, editedTrackStrategy }: AudioMuxOptions) =>
  audioMode === 'edited-track' && editedTrackStrategy !== 'filtergraph-fast-path';

/** They come from a page and end up in a command line. */
function checkTimes(options: AudioMuxOptions) {
  // Values that were left out get defaults that pass, so only values that were given can be
  // refused here.
  const { audioMode, trimSegments = [], editedTrackSegments = [] } = options;
  const { outputDurationSec = 0 } = options;
  if (!(Number.isFinite(outputDurationSec) && outputDurationSec >= 0)) {
    throw new Error('The duration of the export is not a usable number');
  }
  const { audioSourceChannels = 2 } = options;
  if (!Number.isInteger(audioSourceChannels) || audioSourceChannels < 1) {
    throw new Error('The number of the sound’s channels is not a usable number');
  }
  if (audioMode === 'trim-source' && !trimSegments.every(isSpan)) {
    throw new Error('Trimmed-audio segments are incomplete for native export');
  }
  // What follows matters only to the fast path, which cuts the source by these segments and needs
  // its sample rate.
  if (audioMode !== 'edited-track' || hasEditedFile(options)) return;
  const hasRate =
    Number.isFinite(options.audioSourceSampleRate) && options.audioSourceSampleRate! >= 1;
  // The length is tested separately because every() is true for an empty list.
  if (!hasRate || editedTrackSegments.length === 0 || !editedTrackSegments.every(isEditedPiece)) {
    throw new Error('Edited-track filtergraph inputs are incomplete for native export');
  }
}

/**
 * Needs the whole error text, as the reason can stand anywhere in it. Other failures give the exit
 * code, the signal if there was one, and that text.
 */
function describeMuxFailure({ code, signal, stderr }: FfmpegRunResult, soundPath: string): string {
  // A browser may still play a sound that is a playlist, too.
  if (/not on whitelist/.test(stderr)) {
    return describeExportFailure('soundFile', { name: basename(soundPath) });
  }
  const ending = signal ? ` (signal ${signal})` : '';
  const details = stderr.trim() && `\nSTDERR:\n${stderr.trim()}`;
  return `FFmpeg audio mux exited with code ${code ?? 'unknown'}${ending}${details}`;
}

export function createAudioMuxer(
  { approvedMedia, lateFilms }: Pick<MainContext, 'approvedMedia' | 'lateFilms'>,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  temps: Pick<ManagedExportTemps, 'isManagedExportTemp'>,
): AudioMuxer {
  async function findSound(options: AudioMuxOptions): Promise<string> {
    const { audioSourcePath, editedAudioPath } = options;
    if (hasEditedFile(options)) {
      // The path comes with the options, so it must be a file that an export registered. Any other
      // path is refused, even if the file exists.
      if (typeof editedAudioPath === 'string' && temps.isManagedExportTemp(editedAudioPath)) {
        return editedAudioPath;
      }
      throw new Error('Edited audio data is missing for native export');
    }
    const path =
      typeof audioSourcePath === 'string' &&
      (await approvedMedia.resolveApprovedMediaFile(audioSourcePath));
    if (path) return lateFilms.beginAtFirstPicture(path);
    throw new Error(
      `The sound of the video can’t be read: ${audioSourcePath ?? 'its file'} ${describeExportFailure('foreignSound')}.`,
    );
  }

  /** Without a video it makes the sound alone. Answers how long it took. */
  async function runMux(
    videoPath: string | null,
    outputPath: string,
    options: AudioMuxOptions,
    { run, onProgress }: MuxControls,
  ): Promise<number> {
    // Comes before the search for the sound and the start of FFmpeg, so bad numbers leave nothing
    // to clean up.
    checkTimes(options);
    const soundPath = await findSound(options);
    const { outputDurationSec } = options;
    // Without a duration, or with 0, there is no total to divide by, so nothing is reported even
    // if the caller listens.
    const listener = outputDurationSec && onProgress;
    const result = await runFfmpegProcess(
      await resolveFfmpegPath(),
      [...reportEveryStep, ...buildAudioMuxArgs(videoPath, soundPath, outputPath, options)],
      patienceMs,
      run,
      listener ? createMuxProgressParser(outputDurationSec, listener) : () => {},
    );
    // A cancel counts even if FFmpeg ended well just before it was noticed. Either way the output
    // is deleted, as it may be incomplete.
    if (!result.success || run?.terminating) {
      await deleteFileQuietly(outputPath);
      throw new Error(
        run?.terminating ? 'Export cancelled' : describeMuxFailure(result, soundPath),
      );
    }
    // FFmpeg's last report can fall short of the expected duration, so the end is announced here.
    // A listener may therefore hear a ratio of 1 twice.
    if (listener) {
      listener({ ratio: 1, processedSec: outputDurationSec, totalSec: outputDurationSec });
    }
    return result.elapsedMs;
  }

  return {
    async muxExportAudio(videoPath, options = {}, controls = {}) {
      const { audioMode = 'none' } = options;
      if (audioMode === 'none') return { outputPath: videoPath, metrics: {} };
      const name = basename(videoPath, extname(videoPath));
      // The output lies beside the video under another name, since FFmpeg can't write to the file
      // it is reading: film.mov becomes film-final.mp4.
      const outputPath = join(dirname(videoPath), `${name}-final.mp4`);
      const ffmpegExecMs = await runMux(videoPath, outputPath, options, controls);
      console.log('[native-video-export] Audio mux completed', {
        elapsedMs: Math.round(ffmpegExecMs),
        audioMode,
      });
      await deleteFileQuietly(videoPath);
      return { outputPath, metrics: { ffmpegExecMs } };
    },
    async prepareSound(outputPath, options, controls = {}) {
      await runMux(null, outputPath, options, controls);
    },
  };
}
