import { spawn } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import { constants, setPriority } from 'node:os';
import { join } from 'node:path';
import type { FfmpegRun } from '../../../ffmpeg/ffmpegProcess';
import { type HelperSummary, readHelperSummary } from './checkHelperSummary';
import {
  createStepDetector,
  type GpuHelperProgress,
  isProgressLine,
  parseHelperProgressLine,
} from './helperProgress';

export interface HelperProgram {
  backend: 'nvidia-cuda-compositor' | 'windows-d3d11-compositor';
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

async function keepDiagnostics(
  { backend, args, diagnosticsFolder: folder }: HelperProgram,
  output: { stdout: string; stderr: string },
  outcome: object,
) {
  if (!folder) return;
  const base = join(folder, `${Date.now()}-${backend}`);
  const manifest = { backend, ...outcome, args };
  await mkdir(folder, { recursive: true });
  await Promise.all([
    writeFile(`${base}.manifest.json`, `${JSON.stringify(manifest, null, 2)}\n`),
    writeFile(`${base}.stdout.log`, output.stdout),
    writeFile(`${base}.stderr.log`, output.stderr),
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
  if (run.terminating) kill();
  if (program.isUrgent && child.pid) {
    try {
      setPriority(child.pid, constants.priority.PRIORITY_HIGH);
    } catch (error) {
      console.warn(`[native-static-layout-export] Failed to raise ${label} priority`, error);
    }
  }

  const output = { stdout: '', stderr: '' };
  let isStalled = false;
  const timer = setTimeout(kill, timeLimitMs);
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
    const lines = (unfinishedLine + text).split(/\r?\n/);
    unfinishedLine = lines.pop()!;
    for (const progress of lines.map(parseHelperProgressLine)) {
      if (!progress) continue;
      if (isStep(progress)) stallTimer?.refresh();
      onProgress(progress);
    }
  });

  const { code, signal } = await new Promise<{
    code: number | null;
    signal: NodeJS.Signals | null;
  }>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (code, signal) => resolve({ code, signal }));
  }).finally(() => {
    run.currentProcess = null;
    clearTimeout(timer);
    if (stallTimer) clearTimeout(stallTimer);
  });
  if (run.terminating) throw new Error('Native static layout export was cancelled');

  const summary = readHelperSummary(output.stdout);
  const outcome = { startedAt, completedAt: new Date(), exitCode: code, signal, summary };
  await keepDiagnostics(program, output, { ...outcome, timedOut: isStalled }).catch((error) => {
    console.warn('[native-static-layout-export] Failed to persist GPU diagnostics', error);
  });
  if (code === 0 && summary?.success === true) return summary;
  if (isStalled) throw new Error(`${label} stalled for ${stallLimitMs}ms without progress`);
  const complaint = output.stderr
    .split(/\r?\n/)
    .filter((line) => !isProgressLine(line))
    .join('\n');
  const ending = `${label} exited with code ${code ?? 'unknown'}${signal ? ` (signal ${signal})` : ''}`;
  throw new Error(complaint.trim() || output.stdout.trim() || ending);
}
