/*
 * Starts a program for graphics cards, follows its progress and returns the summary that it
 * prints. Progress comes line by line on stderr, while stdout is collected whole and read as the
 * summary after the end. Two timers can kill the process: one limits the whole run, the other
 * starts again with each real step. Once the process has closed, a cancelled run fails at once;
 * otherwise a record is kept if a folder is given, and only then is the run judged.
 */
import { spawn } from 'node:child_process';
import { constants, setPriority } from 'node:os';
import { basename, join } from 'node:path';
import type { CardBackend } from '../../../../bridge/records/staticLayoutExport';
import type { FfmpegRun } from '../../../ffmpeg/ffmpegProcess';
import { copyInPlace, writeInPlace } from '../../../ground/replaceFile';
import { type HelperSummary, readHelperSummary } from './checkHelperSummary';
import {
  createStepDetector,
  type GpuHelperProgress,
  isProgressLine,
  parseHelperProgressLine,
} from './helperProgress';

export interface HelperProgram {
  backend: CardBackend;
  /** Of the export. */
  sessionId: string;
  outputPath: string;
  /** For messages. */
  label: string;
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
  timeLimitMs: number;
  /** How long it may stand still; null for as long as it likes. */
  stallLimitMs: number | null;
  isUrgent?: boolean;
  /** Gets a record of the run; none is kept without it. */
  diagnosticsFolder: string | null;
}

/** What a file name may hold everywhere. */
const toFileName = (text: string) => text.replace(/[^\w.-]+/g, '-').slice(0, 96) || 'session';

/** The files that NVIDIA's program was given, which are gone with the export. */
const keptArguments = [
  ...['--cursor-json', '--cursor-atlas-png', '--cursor-atlas-metadata', '--zoom-telemetry'],
];

async function keepDiagnostics(
  { backend, args, diagnosticsFolder: folder, sessionId }: HelperProgram,
  output: { stdout: string; stderr: string },
  outcome: object,
) {
  if (!folder) return;
  const isCuda = backend === 'nvidia-cuda-compositor';
  // The time comes first, so later runs don't overwrite earlier records.
  const base = join(folder, `${Date.now()}-${toFileName(isCuda ? sessionId : backend)}`);
  const artifacts = keptArguments.filter((name) => isCuda && args.includes(name));
  const manifest = { backend, ...outcome, ...(isCuda && { sessionId }), args };
  // Each file is written independently, so one that can't be written or copied doesn't cost the
  // others.
  await Promise.allSettled([
    writeInPlace(`${base}.manifest.json`, `${JSON.stringify(manifest, null, 2)}\n`),
    writeInPlace(`${base}.stdout.${isCuda ? 'json' : 'log'}`, output.stdout),
    writeInPlace(`${base}.stderr.log`, output.stderr),
    ...artifacts.map((name) => {
      // The path is the argument right after its name. The name also goes into the copy's file
      // name, which keeps files with equal names apart.
      const path = args[args.indexOf(name) + 1]!;
      return copyInPlace(path, join(`${base}.artifacts`, `${name.slice(2)}-${basename(path)}`));
    }),
  ]);
}

/** Runs a program for graphics cards to its end; fails with what it said. */
export async function runHelper(
  program: HelperProgram,
  run: FfmpegRun,
  onProgress: (progress: GpuHelperProgress) => void,
): Promise<HelperSummary> {
  const { label, command, args, env, timeLimitMs, stallLimitMs } = program;
  const startedAt = new Date();
  const child = spawn(command, args, {
    env,
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  });
  const kill = () => child.kill('SIGKILL');
  run.currentProcess = child;
  // The export may have been cancelled before there was a process to stop, so this is checked
  // again as soon as there is one.
  if (run.terminating) kill();
  let isBoosted = false;
  // Without a pid the start has failed, and the `error` event below reports it. A priority that
  // can't be raised only gives a warning.
  if (program.isUrgent && child.pid) {
    try {
      setPriority(child.pid, constants.priority.PRIORITY_HIGH);
      isBoosted = true;
    } catch (error) {
      console.warn(`[native-static-layout-export] Failed to raise ${label} priority`, error);
    }
  }

  const output = { stdout: '', stderr: '' };
  let isStalled = false;
  const timer = setTimeout(kill, timeLimitMs);
  // Runs from the start, so a program that never reports a step is stopped as well.
  const stallTimer =
    stallLimitMs === null
      ? null
      : setTimeout(() => {
          isStalled = true;
          kill();
        }, stallLimitMs);
  const isStep = createStepDetector();
  let unfinishedLine = '';
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    output.stdout += text;
  });
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    output.stderr += text;
    // A chunk may end in the middle of a line. The last piece is held back and put before the next
    // chunk, so only whole lines are parsed.
    const lines = (unfinishedLine + text).split(/\r?\n/);
    unfinishedLine = lines.pop()!;
    for (const progress of lines.map(parseHelperProgressLine)) {
      if (!progress) continue;
      // A report that merely repeats itself is still passed on but doesn't extend the time.
      if (isStep(progress)) stallTimer?.refresh();
      onProgress(progress);
    }
  });

  const { code, signal } = await new Promise<{
    code: number | null;
    signal: NodeJS.Signals | null;
  }>((resolve, reject) => {
    child.once('error', reject);
    // Waits for `close` rather than `exit`, since output may still arrive after the process has
    // ended and the summary would be cut off.
    child.once('close', (code, signal) => resolve({ code, signal }));
  }).finally(() => {
    run.currentProcess = null;
    clearTimeout(timer);
    if (stallTimer) clearTimeout(stallTimer);
  });
  // Comes before the other outcomes, so a killed process is reported as cancelled rather than as a
  // failure of the program.
  if (run.terminating) throw new Error('Native static layout export was cancelled');

  const summary = readHelperSummary(output.stdout);
  if (summary && program.isUrgent) {
    // The caller has blocked power saving before it gets here, hence the fixed `true`.
    summary.appRuntimeGuard = {
      powerGuardStarted: true,
      wrapperProcessPriorityBoosted: isBoosted,
      nativeProcessPriorityBoosted: summary.nativeProcessPriorityBoosted === true,
    };
  }
  const completedAt = new Date();
  const elapsedMs = completedAt.getTime() - startedAt.getTime();
  const { outputPath } = program;
  const outcome = {
    ...{ startedAt, completedAt, elapsedMs, outputPath, exitCode: code, signal, summary },
  };
  // Done before the verdict, so failed runs are recorded too, and while the helper files still
  // exist to be copied.
  await keepDiagnostics(program, output, { ...outcome, timedOut: isStalled }).catch((error) => {
    console.warn('[native-static-layout-export] Failed to persist GPU diagnostics', error);
  });
  // Both are needed: an exit code of 0 without a summary that reports success counts as a failure.
  if (code === 0 && summary?.success === true) return summary;
  if (isStalled) throw new Error(`${label} stalled for ${stallLimitMs}ms without progress`);
  const complaint = output.stderr
    .split(/\r?\n/)
    .filter((line) => !isProgressLine(line))
    .join('\n');
  const ending = `${label} exited with code ${code ?? 'unknown'}${signal ? ` (signal ${signal})` : ''}`;
  // Takes the first text that isn't blank: stderr without its progress lines, then stdout, then
  // the exit code and signal.
  throw new Error(complaint.trim() || output.stdout.trim() || ending);
}
