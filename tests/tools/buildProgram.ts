import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

const built = Symbol.for('quillary.built');

export default function buildProgram() {
  // Set up once for each kind of tests, in one process.
  if (built in globalThis) return;
  Object.assign(globalThis, { [built]: true });
  // In a process of its own: building the pages changes how React is loaded.
  execFileSync(process.execPath, [join(import.meta.dirname, '../../scripts/build.mjs')], {
    stdio: 'inherit',
  });
}
