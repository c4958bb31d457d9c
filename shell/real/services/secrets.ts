import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import type { Environment, ShellSecrets } from '../../index';

/** The first use of a day may have to start the keyring, and to ask for its password. */
const answerLimitMs = 60_000;
const checkLimitMs = 5000;

/** Secrets in the desktop's keyring; where there is none, nothing else takes its place. */
export function createSecrets(applicationName: string, env: Environment): ShellSecrets {
  async function run(args: string[], input = '', timeout = answerLimitMs) {
    const child = spawn('secret-tool', args, { env: { ...process.env, ...env }, timeout });
    child.stdin.on('error', () => {});
    child.stdin.end(input);
    const [code, output, problem] = await Promise.all([
      new Promise<number | null>((resolve, reject) => {
        child.once('close', resolve);
        child.once('error', reject);
      }),
      text(child.stdout),
      text(child.stderr),
    ]);
    // A secret that isn't there is an unsuccessful call without a message.
    if (code === null || problem) throw new Error(`The keyring can't be used. ${problem}`.trim());
    return { wasSuccessful: code === 0, output };
  }

  const attributes = (key: string) => ['application', applicationName, 'key', key];

  return {
    async isAvailable() {
      try {
        await run(['lookup', ...attributes('')], '', checkLimitMs);
        return true;
      } catch {
        return false;
      }
    },
    async read(key) {
      const { wasSuccessful, output } = await run(['lookup', ...attributes(key)]);
      return wasSuccessful ? output : null;
    },
    async write(key, value) {
      const label = `--label=${applicationName}: ${key}`;
      const { wasSuccessful } = await run(['store', label, ...attributes(key)], value);
      if (!wasSuccessful) throw new Error('The keyring has refused the secret');
    },
    async remove(key) {
      await run(['clear', ...attributes(key)]);
    },
  };
}
