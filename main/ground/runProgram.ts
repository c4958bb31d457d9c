import { execFile } from 'node:child_process';
import { env as ownEnv } from 'node:process';

export interface RunOptions {
  timeoutMs: number;
  /** Beside the environment of this program. */
  env?: Readonly<Record<string, string>>;
}

/** Runs a program to its end and answers what it printed; a hanging one is killed. */
export type RunProgram = (program: string, args: string[], options: RunOptions) => Promise<string>;

/** Lists of windows come with their icons. */
const maxBuffer = 20 * 2 ** 20;

/** What a program had to say when it failed. */
export class ProgramError extends Error {
  constructor(
    cause: Error,
    readonly printed: string,
  ) {
    super(cause.message, { cause });
  }
}

export const runProgram: RunProgram = (program, args, { timeoutMs, env }) =>
  new Promise((resolve, reject) => {
    const options = {
      timeout: timeoutMs,
      killSignal: 'SIGKILL',
      maxBuffer,
      windowsHide: true,
      env: { ...ownEnv, ...env },
    } as const;
    execFile(program, args, options, (error, output, errors) => {
      if (error) reject(new ProgramError(error, `${errors}\n${output}`.trim()));
      else resolve(output);
    });
  });
