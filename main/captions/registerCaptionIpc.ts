/*
 * Answers what pages ask about captions: getting, cancelling and deleting the speech model, making
 * captions and installing the runtime. All windows share one model download, and each window that
 * asks becomes one of its watchers. Captions and the runtime's installation run as page jobs,
 * started and cancelled by the window that asks. Failures of this work are caught here and
 * returned as results with `success: false`, with a cancel told apart from an error.
 */
import { access, constants } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  AutoCaptionProgress,
  AutoCaptionResult,
  WhisperModelDownloadProgress,
} from '../../bridge/records/captions';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import type { FfmpegPrograms } from '../ffmpeg/ffmpegPrograms';
import { deleteFile } from '../ground/deleteFile';
import { adviseOnFullDisk } from '../ground/fileFailures';
import { say } from '../texts/say';
import type { ChosenCaptionTools } from './chosenCaptionTools';
import { MissingRuntimeError } from './findWhisperRuntime';
import { canInstallWhisperRuntime, installWhisperRuntime } from './installWhisperRuntime';
import { createPageJobs } from './pageJobs';
import { type CaptionPrograms, runAutoCaptions } from './runAutoCaptions';
import { ToolError } from './runTool';
import { type DownloadOptions, fetchWhisperModel } from './whisperModel';

/** Speaks 99 languages and keeps up with speech on a usual computer. */
const modelAddress = 'https://huggingface.co/ggerganov/whisper.cpp/resolve/main/ggml-small.bin';
/** As the sources of the program that listens list it, in models/README.md; there it has 466 MiB. */
const expectedModel = {
  sha1: '55356645c2b361a969dfd0ef2c5a50d530afd8d5',
  largestBytes: 467 * 1024 * 1024,
};

/**
 * Undefined for an error with a code, which comes from Node.js and says nothing to the user: the page then
 * tells what could not be done.
 */
function describeFailure(error: unknown): string | undefined {
  // For a `ToolError` the advice is looked for in what the tool printed, since its code is only
  // the program's exit code.
  const advice = adviseOnFullDisk(error instanceof ToolError ? error.output : error);
  if (advice) return `Error: ${say(advice)}`;
  // A `ToolError` has a `code` as well, so its raw words are held back too. `String(error)` puts
  // "Error: " in front, which `explain` takes off again for `message`.
  return error instanceof Error && 'code' in error ? undefined : String(error);
}

function registerModelIpc(
  { ipc, shell }: MainContext,
  modelPath: string,
  get: DownloadOptions['get'],
): void {
  // Every reason for a refusal counts as absent, so a model that exists but can't be read is
  // reported as missing.
  const isThere = () =>
    access(modelPath, constants.R_OK).then(
      () => true,
      () => false,
    );
  // The download outlives its windows, so each message first has to check that its window is still
  // there.
  const tell = (window: ShellWindow, progress: WhisperModelDownloadProgress) => {
    if (!window.isDestroyed()) ipc.send(window, 'whisper-small-model-download-progress', progress);
  };
  const downloaded = { status: 'downloaded', progress: 100, path: modelPath } as const;
  const idle = { status: 'idle', progress: 0, path: null } as const;

  /** One for all windows. It goes on when they close: the model is of use to the next one. */
  let download: {
    done: Promise<void>;
    watchers: Set<ShellWindow>;
    controller: AbortController;
  } | null = null;

  function startDownload() {
    const controller = new AbortController();
    const watchers = new Set<ShellWindow>();
    const ownAddress = shell.env.QUILLARY_WHISPER_MODEL_URL?.trim();
    // The size and hash belong to the built-in address. A model from an address in the environment
    // is fetched without `expected`, or it would be refused for being a different file. A blank
    // variable counts as unset.
    const done = fetchWhisperModel(ownAddress || modelAddress, modelPath, {
      signal: controller.signal,
      ...(!ownAddress && { expected: expectedModel }),
      ...(get && { get }),
      onProgress(progress) {
        for (const window of watchers) {
          tell(window, { status: 'downloading', progress, path: null });
        }
      },
    }).finally(() => {
      // This runs only after `done` settles, never during the call above, so `stopCleanup` is
      // already set although it is declared further down.
      stopCleanup();
      download = null;
    });
    // Quitting waits for the aborted download to settle, because `fetchWhisperModel` removes its
    // partial file on the way out.
    const stopCleanup = shell.app.onQuitCleanup(async () => {
      controller.abort();
      await done.catch(() => {});
    });
    return { done, watchers, controller };
  }

  ipc.handle('get-whisper-small-model-status', async () => {
    const exists = await isThere();
    return { success: true, exists, path: exists ? modelPath : null };
  });
  ipc.handle('download-whisper-small-model', async (sender) => {
    if (await isThere()) {
      tell(sender, downloaded);
      return { success: true, path: modelPath, alreadyDownloaded: true };
    }
    // A download that was cancelled a moment ago still removes its file.
    while (download?.controller.signal.aborted) await download.done.catch(() => {});
    // Nothing is awaited between the last check of the loop and this line, so two windows can't
    // both start a download and write to the same temporary file. The second one joins the first.
    download ??= startDownload();
    download.watchers.add(sender);
    // A window that joins at 40 percent sees 0 until the percentage next changes.
    tell(sender, { status: 'downloading', progress: 0, path: null });
    try {
      await download.done;
      tell(sender, downloaded);
      return { success: true, path: modelPath };
    } catch (failure) {
      // `abort()` without a reason gives an error of this name. A cancel is the user's wish, so it
      // is neither logged nor shown as an error.
      if (failure instanceof Error && failure.name === 'AbortError') {
        tell(sender, idle);
        return { success: false, canceled: true };
      }
      console.error('Failed to download Whisper small model:', failure);
      const error = describeFailure(failure);
      tell(sender, { status: 'error', progress: 0, path: null, error });
      return { success: false, error };
    }
  });
  // Any window can stop the shared download, and it then stops for all that wait for it.
  // `download` stays set until the partial file has been dealt with, which a new request waits
  // for.
  ipc.handle('cancel-whisper-small-model-download', () => download?.controller.abort());
  ipc.handle('delete-whisper-small-model', async (sender) => {
    try {
      await deleteFile(modelPath);
    } catch (failure) {
      console.error('Failed to delete Whisper small model:', failure);
      // The failure only matters while the model can still be read. Otherwise the page is told
      // `idle` and success, as after a normal deletion.
      if (await isThere()) {
        const error = describeFailure(failure);
        tell(sender, { status: 'error', progress: 0, path: null, error });
        return { success: false, error };
      }
    }
    tell(sender, idle);
    return { success: true };
  });
}

/** Captions from speech, made on this computer. */
export function registerCaptionIpc(
  context: MainContext,
  { resolveFfmpegPath }: Pick<FfmpegPrograms, 'resolveFfmpegPath'>,
  chosenTools: Pick<ChosenCaptionTools, 'isChosen'>,
  /** How the speech model is asked for. */
  get?: DownloadOptions['get'],
): void {
  const { ipc, shell, directories } = context;
  const ownModelPath = join(directories.userData, 'whisper', 'ggml-small.bin');
  registerModelIpc(context, ownModelPath, get);
  const jobs = createPageJobs(shell);
  const programs: CaptionPrograms = {
    shell,
    resolveFfmpegPath,
    tempFolder: directories.temp,
    // The model downloaded here needs no choice by the user; any other path does. The strings must
    // be equal, which works for the model because `runAutoCaptions` resolves its path before
    // asking.
    mayUse: async (tool) => tool === ownModelPath || chosenTools.isChosen(tool),
  };

  /** What a page hears of a job that didn't come to its end. */
  function explain(failure: unknown, log: string): Extract<AutoCaptionResult, { success: false }> {
    if (failure instanceof Error && failure.name === 'AbortError') {
      return { success: false, canceled: true };
    }
    console.error(log, failure);
    const error = describeFailure(failure);
    // "Error: No sound" gives the `message` "No sound". When the failure has no words for the
    // user, both fields are undefined. `canInstallRuntime` is there only when the runtime is
    // missing.
    return {
      success: false,
      error,
      message: error?.replace(/^Error: /, ''),
      ...(failure instanceof MissingRuntimeError && {
        canInstallRuntime: canInstallWhisperRuntime(directories.application),
      }),
    };
  }
  const progressTo = (window: ShellWindow) => (progress: AutoCaptionProgress) => {
    if (!window.isDestroyed()) ipc.send(window, 'auto-captions-progress', progress);
  };

  ipc.handle('generate-auto-captions', async (sender, request) => {
    try {
      const { cues, audioSourceLabel } = await jobs.run(sender, (signal) =>
        runAutoCaptions(request, programs, { signal, onProgress: progressTo(sender) }),
      );
      // Only the count is a placeholder. The label becomes part of the sentence that `say` gets,
      // so a new label also means a new sentence there.
      const message = say(
        audioSourceLabel === 'recording'
          ? 'Generated {{count}} caption cues.'
          : `Generated {{count}} caption cues from the ${audioSourceLabel}.`,
        { count: String(cues.length) },
      );
      return { success: true, cues, message };
    } catch (failure) {
      return explain(failure, 'Failed to generate auto captions:');
    }
  });
  ipc.handle('install-whisper-runtime', async (sender) => {
    // The installation reports on the same channel as captions and runs among the same jobs; the
    // page tells it apart by its `step`.
    const onPercent = (percent: number) => progressTo(sender)({ step: 'installing', percent });
    try {
      await jobs.run(sender, (signal) =>
        installWhisperRuntime(directories.application, { signal, onPercent }),
      );
      return { success: true };
    } catch (failure) {
      return explain(failure, 'Failed to build the caption runtime:');
    }
  });
  ipc.handle('cancel-auto-captions', (sender) => jobs.cancel(sender));
}
