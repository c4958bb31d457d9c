import { spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** The same as "engines" in package.json: what the tools that build the program need. */
export function isFittingNode(version) {
  const [major, minor] = version.split('.').map(Number);
  return major >= 24 || (major === 22 && minor >= 13) || (major === 20 && minor >= 19);
}

/** npm would run the compiled code that it finds where every user of the machine may put some. */
export const npmEnvironment = { ...process.env, NODE_DISABLE_COMPILE_CACHE: '1' };

/** Something the person at the keyboard has to do. */
export class SetupError extends Error {}

/**
 * To be called before anything is fetched. Where nobody answers, npm and apt-get go on trying for minutes
 * and say nothing meanwhile.
 */
export function requireNetwork() {
  const options = { encoding: 'utf8', env: npmEnvironment, timeout: 30_000 };
  const { stderr } = spawnSync('npm', ['ping', '--fetch-retries=0'], options);
  // A slow network has other complaints, or none.
  if (!/EAI_AGAIN|ENOTFOUND/.test(stderr)) return;
  const details = process.env.QUILLARY_LOG === '1' ? `\n\n${stderr.trim()}` : '';
  throw new SetupError(
    `The packages Quillary needs can’t be fetched: this computer seems to be offline.${details}`,
  );
}

/** Fetches ready programs with the npm that came with the Node.js that is too old. */
function fetchNode(folder) {
  const programs = join(folder, 'node_modules/.bin');
  const isThere = () => ['node', 'npm'].every((name) => existsSync(join(programs, name)));
  if (isThere()) return programs;
  const { node } = process.versions;
  console.log(`Fetching Node.js 22 for Quillary alone, as it can’t be built with ${node} …`);
  requireNetwork();
  // With an npm of its own: the old one leaves out packages that the old Node.js can't run.
  const args = ['install', '--prefix', folder, '--no-save', '--no-audit', '--no-fund'];
  spawnSync('npm', [...args, '--loglevel=error', 'node@22', 'npm@10'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: npmEnvironment,
  });
  return isThere() ? programs : null;
}

/** Runs this same script again with a Node.js that fits, and ends as it does. Returns if there is none. */
export async function continueWithFittingNode(folder) {
  const programs = fetchNode(folder);
  if (!programs) return;
  const child = spawn('node', process.argv.slice(1), {
    stdio: 'inherit',
    env: { ...process.env, PATH: `${programs}:${process.env.PATH}` },
  });
  process.on('SIGTERM', () => child.kill());
  // A terminal sends these to both, and a second one would end the program without a question.
  for (const signal of ['SIGINT', 'SIGHUP']) process.on(signal, () => {});
  const code = await new Promise((resolve) => child.once('exit', resolve));
  process.exit(code ?? 1);
}
