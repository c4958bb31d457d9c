import { type ChildProcess, spawn } from 'node:child_process';

/** A running export, so that a cancel reaches whatever program works for it at the moment. */
export interface FfmpegRun {
  terminating: boolean;
  currentProcess: ChildProcess | null;
}

export function cancelRun(run: FfmpegRun) {
  run.terminating = true;
  run.currentProcess?.kill('SIGKILL');
}

export interface FfmpegRunResult {
  success: boolean;
  elapsedMs: number;
  /** Also the reason why it could not be started. */
  stderr: string;
  code: number | null;
  signal: NodeJS.Signals | null;
}

/** What FFmpeg's report says of the work done; it also comes while nothing moves. */
const readWorkDone = (report: string) => report.match(/^(out_time_us|total_size)=.*$/gm)?.join();

/**
 * Runs FFmpeg to its end, its time limit or a cancel; never rejects. Where its report is listened to,
 * the time counts anew with every step: a long video may take as long as it needs.
 */
export function runFfmpegProcess(
  ffmpegPath: string,
  args: readonly string[],
  timeLimitMs: number,
  run?: FfmpegRun,
  onOutput?: (text: string) => void,
): Promise<FfmpegRunResult> {
  return new Promise((resolve) => {
    const startedAt = performance.now();
    const child = spawn(ffmpegPath, args, {
      stdio: ['ignore', onOutput ? 'pipe' : 'ignore', 'pipe'],
    });
    const kill = () => child.kill('SIGKILL');
    const timer = setTimeout(kill, timeLimitMs);
    let workDone: string | undefined;
    let stderr = '';

    // A program that can't be started reports its end twice, so only the first report counts.
    function end(result: Pick<FfmpegRunResult, 'code' | 'signal'>) {
      clearTimeout(timer);
      if (run?.currentProcess === child) run.currentProcess = null;
      const elapsedMs = performance.now() - startedAt;
      resolve({ success: result.code === 0, elapsedMs, stderr, ...result });
    }

    if (onOutput) {
      child.stdout?.setEncoding('utf8').on('data', (report: string) => {
        const latest = readWorkDone(report);
        if (latest !== workDone) timer.refresh();
        workDone = latest;
        onOutput(report);
      });
    }
    child.stderr!.setEncoding('utf8').on('data', (text: string) => {
      stderr += text;
    });
    child.once('error', (error) => {
      stderr = error.message;
      end({ code: null, signal: null });
    });
    child.once('close', (code, signal) => end({ code, signal }));
    if (run) {
      run.currentProcess = child;
      if (run.terminating) kill();
    }
  });
}

export function describeFfmpegFailure({
  stderr,
  code,
  signal,
}: Pick<FfmpegRunResult, 'stderr' | 'code' | 'signal'>): string {
  const ending = `FFmpeg exited with code ${code ?? 'unknown'}${signal ? ` (signal ${signal})` : ''}`;
  return stderr.trim() || ending;
}
