// Runs every check, the quickest first, so that a failure shows early. `npm test -- <name>` runs only the
// tests whose file name contains it.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ensureInstalled, projectRoot, runScript } from './setup.mjs';

const environment = {
  ...process.env,
  // In "production" React leaves its test tools out.
  NODE_ENV: 'test',
  // Virtual machines are slow to hand out memory. In large pieces, which programs then keep, the tests
  // take a twentieth less time.
  GLIBC_TUNABLES: [
    'glibc.malloc.hugetlb=1',
    `glibc.malloc.mmap_threshold=${2 ** 28}`,
    `glibc.malloc.trim_threshold=${2 ** 30}`,
  ].join(':'),
};

const running = new Set();

/** Where one finds a fault, the others end as well. */
function check(program, ...args) {
  const child = spawn(join(projectRoot, 'node_modules/.bin', program), args, {
    cwd: projectRoot,
    stdio: 'inherit',
    env: environment,
  });
  running.add(child);
  return new Promise((resolve) => {
    child.on('exit', (status) => {
      running.delete(child);
      if (status === 0) return resolve();
      for (const other of running) other.kill();
      process.exit(status ?? 1);
    });
  });
}

await runScript(async () => {
  const filters = process.argv.slice(2);
  ensureInstalled({ forTests: true });
  if (filters.length > 0) return check('vitest', 'run', ...filters);
  await check('biome', 'check', '.');
  await Promise.all([check('tsc'), check('vitest', 'run')]);
});
