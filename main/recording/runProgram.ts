import { execFile } from 'node:child_process';

/** Runs a program to its end and answers what it printed; a hanging one is killed. */
export type RunProgram = (
  program: string,
  args: string[],
  options: { timeoutMs: number },
) => Promise<string>;

export const runProgram: RunProgram = (program, args, { timeoutMs }) =>
  new Promise((resolve, reject) => {
    execFile(program, args, { timeout: timeoutMs, killSignal: 'SIGKILL' }, (error, output) => {
      if (error) reject(error);
      else resolve(output);
    });
  });
