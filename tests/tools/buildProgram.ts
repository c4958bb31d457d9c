import { execFileSync, spawn } from 'node:child_process';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

const built = Symbol.for('quillary.built');

/** Where the pages are that tests open in a browser. */
export const pagesFolder = () => join(tmpdir(), 'pages');

export default function buildProgram() {
  // Set up once for each kind of tests, in one process.
  if (built in globalThis) return;
  Object.assign(globalThis, { [built]: true });
  // In processes of their own: building the pages changes how React is loaded.
  execFileSync(process.execPath, [join(import.meta.dirname, '../../scripts/build.mjs')], {
    stdio: 'inherit',
  });
  // Other tests can begin meanwhile.
  const script = join(import.meta.dirname, 'buildPages.ts');
  spawn(process.execPath, ['--import', 'tsx', script, pagesFolder()], {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production' },
  });
}
