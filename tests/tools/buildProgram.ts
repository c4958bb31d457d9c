import { execFileSync } from 'node:child_process';
import { join } from 'node:path';

export default function buildProgram() {
  // In a process of its own: building the pages changes how React is loaded.
  execFileSync(process.execPath, [join(import.meta.dirname, '../../scripts/build.mjs')], {
    stdio: 'inherit',
  });
}
