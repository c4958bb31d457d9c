import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';

const prefix = 'quillary-tests-';

/**
 * Programs that a test ends, and logs written after its end, leave files behind. They all lie in one
 * folder, which goes with the test run.
 */
export default function setup() {
  // Set up once for each kind of tests, in one process.
  if (basename(tmpdir()).startsWith(prefix)) return undefined;
  const folder = mkdtempSync(join(tmpdir(), prefix));
  process.env.TMPDIR = folder;
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
