import { spawn } from 'node:child_process';
import { basename } from 'node:path';

interface ToolOptions {
  /** The program is ended when it has said nothing for so long. */
  limitMs: number;
  /** What it prints, as it comes. */
  onOutput?(text: string): void;
}

/** A program that was started and didn't end well; the message is the last thing that it said. */
export class ToolError extends Error {
  constructor(
    program: string,
    readonly args: readonly string[],
    readonly code: number | null,
    readonly output: string,
  ) {
    const lastLine = output.trim().split('\n').at(-1)?.trim() || `it ended with code ${code}`;
    super(`${basename(program)}: ${lastLine}`);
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
      // In a group of its own: a script may start others, which must end with it.
      const child = spawn(program, args, { detached: true, stdio: ['ignore', 'pipe', 'pipe'] });
      let errors = '';
      let outputLength = 0;
      let failure: string | null = null;

      const kill = () => {
        try {
          if (child.pid) process.kill(-child.pid, 'SIGKILL');
        } catch {
          // All of them have just ended.
        }
      };
      const giveUp = (reason: string) => {
        failure = reason;
        kill();
      };
      const timer = setTimeout(() => giveUp('it stopped answering'), limitMs);
      signal.addEventListener('abort', kill, { once: true });

      const count = (text: string) => {
        timer.refresh();
        outputLength += text.length;
        if (outputLength > maxOutputLength) giveUp('it printed too much');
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
          const ending = failure ?? (code === null ? 'it has crashed' : '');
          reject(new ToolError(program, args, code, `${errors}\n${ending}`));
        }
      });
    });
}
