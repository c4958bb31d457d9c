import { spawn } from 'node:child_process';

export interface ToolOptions {
  /** The program is ended when it has said nothing for so long. */
  limitMs: number;
  /** What it prints, as it comes. */
  onOutput?(text: string): void;
}

/** A program that was started and didn't end well; the message is the last thing that it said. */
export class ToolError extends Error {
  constructor(
    readonly command: string,
    readonly code: number | null,
    readonly output: string,
  ) {
    super(output.trim().split('\n').at(-1)?.trim() || `It ended with code ${code}`);
  }
}

/** Runs a program to its end. */
export type RunTool = (
  program: string,
  args: readonly string[],
  options: ToolOptions,
) => Promise<{ errors: string }>;

const maxOutputLength = 20 * 2 ** 20;

/** All that it runs ends with the signal. */
export function createRunTool(signal: AbortSignal): RunTool {
  return (program, args, { limitMs, onOutput }) =>
    new Promise((resolve, reject) => {
      signal.throwIfAborted();
      const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'] });
      let errors = '';
      let outputLength = 0;
      let failure: string | null = null;

      const kill = () => child.kill('SIGKILL');
      const giveUp = (reason: string) => {
        failure = reason;
        kill();
      };
      const timer = setTimeout(() => giveUp('It stopped answering.'), limitMs);
      signal.addEventListener('abort', kill, { once: true });

      const count = (text: string) => {
        timer.refresh();
        outputLength += text.length;
        if (outputLength > maxOutputLength) giveUp('It printed too much.');
      };
      child.stdout.setEncoding('utf8').on('data', (text: string) => {
        count(text);
        onOutput?.(text);
      });
      child.stderr.setEncoding('utf8').on('data', (text: string) => {
        count(text);
        errors += text;
      });

      const end = () => {
        clearTimeout(timer);
        signal.removeEventListener('abort', kill);
      };
      child.once('error', (error) => {
        end();
        reject(error);
      });
      child.once('close', (code) => {
        end();
        if (signal.aborted) reject(signal.reason);
        else if (code === 0 && !failure) resolve({ errors });
        else {
          const output = failure ? `${errors}\n${failure}` : errors;
          reject(new ToolError([program, ...args].join(' '), code, output));
        }
      });
    });
}
