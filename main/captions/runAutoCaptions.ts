/*
 * Turns the speech of a video into caption cues. `runAutoCaptions` checks the programs and the
 * model, extracts the sound into a temporary folder, lets the Whisper runtime listen to it and
 * cuts the cues anew at the pauses. Two steps have something to fall back on: without usable word
 * times the SRT output is read, and without pauses the cues stay as they were heard. The temporary
 * folder goes at the end, whatever happened.
 */
import { constants } from 'node:fs';
import { access, mkdtemp, readFile, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type {
  AutoCaptionProgress,
  AutoCaptionRequest,
  CaptionCue,
} from '../../bridge/records/captions';
import type { Platform, Shell } from '../../shell';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { deleteTemporary } from '../ground/deleteTemporary';
import { normalizeLocalPath } from '../ground/localPaths';
import { say } from '../texts/say';
import {
  type CaptionAudioSource,
  extractCaptionAudio,
  listCaptionAudioSources,
} from './captionAudio';
import { detectPauses } from './cues/detectPauses';
import { parseSrtCues, parseWhisperJson } from './cues/parseWhisperOutput';
import { resegmentCaptions } from './cues/resegmentCaptions';
import { findWhisperRuntime } from './findWhisperRuntime';
import { createRunTool, ToolError } from './runTool';

interface CaptionRunResult {
  /** None when nobody speaks. */
  cues: CaptionCue[];
  audioSourceLabel: CaptionAudioSource['label'];
}

interface CaptionRunOptions {
  signal: AbortSignal;
  onProgress?(progress: AutoCaptionProgress): void;
}

export interface CaptionPrograms extends Pick<FfmpegPrograms, 'resolveFfmpegPath'> {
  shell: Pick<Shell, 'app' | 'platform' | 'env'>;
  tempFolder: string;
  /** Whether the user has chosen this program or model, which a page names. */
  mayUse(tool: string): Promise<boolean>;
}

/** 16,000 samples of two bytes a second. */
const bytesPerMs = 32;

/** The runtime prints each segment as it goes: "[00:00:01.000 --> 00:00:04.500]  Hello". */
function followListening(soundMs: number, onPercent: (percent: number) => void) {
  let unread = '';
  return (text: string) => {
    unread += text;
    // Only the end of the newest segment counts, without its fraction. In a sound of 9,000 ms,
    // "--> 00:00:04.500]" gives 4,000 ms and so 44 percent.
    const [hours, minutes, seconds] =
      [...unread.matchAll(/--> (\d+):(\d\d):(\d\d)\.\d+\]/g)].at(-1)?.slice(1).map(Number) ?? [];
    // Output comes in pieces that may split a line, so what follows the last line break is kept
    // for the next piece.
    unread = unread.slice(unread.lastIndexOf('\n') + 1);
    if (seconds === undefined) return;
    const heardMs = ((hours! * 60 + minutes!) * 60 + seconds) * 1000;
    onPercent(Math.min(100, Math.round((100 * heardMs) / soundMs)));
  };
}

/** Windows' word for a library that a program needs and can't find, signed or not. */
const missingLibraryCodes = [0xc0000135, 0xc0000135 - 2 ** 32];

const unreadableModel = () =>
  say('The speech model can’t be read. Delete it and download it again.');

function explainFailure(error: unknown, platform: Platform): unknown {
  // A cancel isn't a `ToolError` and passes unchanged, so that the caller still knows it by its
  // name.
  if (!(error instanceof ToolError)) return error;
  // The same exit code can arrive as 3221225781 or, read as a signed number, as -1073741515. A
  // missing code becomes 0 and matches neither.
  if (platform === 'win32' && missingLibraryCodes.includes(error.code ?? 0)) {
    return new Error(
      'Whisper could not start because the Microsoft Visual C++ x64 Redistributable is missing. Install it, then restart Quillary.',
    );
  }
  const isModelBroken = /failed to initialize whisper context/.test(error.output);
  // Mostly it lacks memory, which it tells in words of its own or not at all.
  const ended =
    'Speech recognition has ended unexpectedly. Close other programs, then try again.' as const;
  // The new error has no `code`, so its words reach the page; the tool's own output stays in
  // `cause` for the log.
  return new Error(isModelBroken ? unreadableModel() : say(ended), { cause: error });
}

type Transcriber = (args: string[]) => Promise<{ errors: string }>;

/** The output with the times of words; null when the runtime can't write it. */
async function readTimedWords(run: Transcriber, args: string[], path: string) {
  const refuse = (reason: unknown) => {
    console.warn(
      '[auto-captions] Whisper runtime does not support JSON full output, retrying with SRT only:',
      reason,
    );
    return null;
  };
  try {
    const { errors } = await run([...args, '-ojf']);
    // A missing JSON file after a run that ended well is excused only if the runtime complained
    // about the option. Any other reason is thrown and also passes the outer `catch`, as it is no
    // `ToolError`.
    return await readFile(path, 'utf8').catch((error: unknown) => {
      // It answers an option that it doesn't know with its help, as if all were well.
      if (/unknown argument/i.test(errors)) return refuse(errors);
      throw error;
    });
  } catch (error) {
    // Even a crash leads to a second try without the option. A cancel rejects with the signal's
    // reason instead and ends the work here.
    if (error instanceof ToolError) return refuse(error);
    throw error;
  }
}

async function transcribe(run: Transcriber, args: string[], outputBase: string) {
  const json = await readTimedWords(run, args, `${outputBase}.json`);
  if (json === null) await run(args);
  else {
    const cues = parseWhisperJson(json);
    if (cues.length > 0) return cues;
    console.warn(
      '[auto-captions] Whisper JSON produced no word-timed cues; falling back to SRT (no word timings).',
    );
  }
  // `-osrt` is among the common arguments, so the run that gave an empty JSON has written this
  // file too, and the sound needn't be heard twice.
  return parseSrtCues(await readFile(`${outputBase}.srt`, 'utf8'));
}

export async function runAutoCaptions(
  request: AutoCaptionRequest,
  { shell, resolveFfmpegPath, tempFolder, mayUse }: CaptionPrograms,
  { signal, onProgress }: CaptionRunOptions,
): Promise<CaptionRunResult> {
  const ffmpegPath = await resolveFfmpegPath();
  const videoPath = normalizeLocalPath(request.videoPath);
  if (videoPath === null) throw new Error('Missing source video path.');
  const { whisperExecutablePath: program } = request;
  // A program that the user hasn't chosen is dropped and the search goes on without it, whereas a
  // model that isn't chosen ends the run.
  const runtimePath = findWhisperRuntime(
    shell,
    program && (await mayUse(program)) ? program : null,
  );
  // Resolved before the check, so that the path that is checked is the very one handed to the
  // runtime.
  const modelPath = resolve(request.whisperModelPath);
  if (!(await mayUse(modelPath))) throw new Error(unreadableModel());
  await access(modelPath, constants.R_OK).catch((cause: unknown) => {
    throw new Error(unreadableModel(), { cause });
  });

  const runTool = createRunTool(signal);
  // Created after all the checks, so a refused request leaves no folder behind.
  const folder = await mkdtemp(join(tempFolder, 'quillary-captions-'));
  try {
    onProgress?.({ step: 'sound', percent: null });
    const soundPath = join(folder, 'sound.wav');
    const sources = await listCaptionAudioSources(videoPath);
    const source = await extractCaptionAudio(runTool, ffmpegPath, sources, soundPath);

    onProgress?.({ step: 'listening', percent: 0 });
    // 320,000 bytes make 10,000 ms. The WAV header is counted as sound, which hardly moves the
    // percentage.
    const soundMs = (await stat(soundPath)).size / bytesPerMs;
    const onOutput = followListening(soundMs, (percent) =>
      onProgress?.({ step: 'listening', percent }),
    );
    const outputBase = join(folder, 'speech');
    // The limit is 30 minutes without any output, not for the whole run, since each printed piece
    // starts the timer again.
    const cues = await transcribe(
      (args) => runTool(runtimePath, args, { limitMs: 1_800_000, onOutput }),
      [
        ...['-m', modelPath, '-f', soundPath, '-osrt', '-of', outputBase],
        ...['-l', request.language?.trim() || 'auto', '-np'],
      ],
      outputBase,
    ).catch((error: unknown) => {
      throw explainFailure(error, shell.platform);
    });

    onProgress?.({ step: 'cutting', percent: null });
    try {
      const { silences, lulls } = await detectPauses(runTool, ffmpegPath, soundPath);
      const audioSourceLabel = source.label;
      return { cues: resegmentCaptions(cues, silences, { lulls }), audioSourceLabel };
    } catch (error) {
      // A cancel must still end the job; only other failures are answered with the raw cues.
      signal.throwIfAborted();
      console.warn('[auto-captions] Silence-aware re-segmentation failed, using raw cues:', error);
      return { cues, audioSourceLabel: source.label };
    }
  } finally {
    // A failed deletion is ignored, or it would replace the captions or the real error.
    await deleteTemporary(folder).catch(() => {});
  }
}
