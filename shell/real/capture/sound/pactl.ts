import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Environment } from '../../../index';

const run = promisify(execFile);
const timeout = 3000;

/** What it prints is read here, so it has to be in one language. */
export function pactlEnvironment(env: Environment) {
  return { ...process.env, ...env, LC_ALL: 'C' };
}

/** Asks or tells the sound server something; fails without one. */
export function createPactl(env: Environment) {
  const options = { env: pactlEnvironment(env), timeout };
  return async (...args: string[]): Promise<string> =>
    (await run('pactl', args, options)).stdout.trim();
}
