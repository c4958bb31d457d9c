// Runs every check, the quickest first, so that a failure shows early. `npm test -- <name>` runs only the
// tests whose file name contains it.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { ensureInstalled, projectRoot, runScript } from './setup.mjs';

function check(program, ...args) {
  const { status } = spawnSync(join(projectRoot, 'node_modules/.bin', program), args, {
    cwd: projectRoot,
    stdio: 'inherit',
    // In "production" React leaves its test tools out.
    env: { ...process.env, NODE_ENV: 'test' },
  });
  if (status !== 0) process.exit(status ?? 1);
}

await runScript(() => {
  const filters = process.argv.slice(2);
  ensureInstalled({ forTests: true });
  if (filters.length === 0) {
    check('biome', 'check', '.');
    check('tsc');
  }
  check('vitest', 'run', ...filters);
});
