import module from 'node:module';
import { buildStale } from './build.mjs';
import { ensureInstalled, runScript } from './setup.mjs';

await runScript(async () => {
  ensureInstalled();
  await buildStale();
  // Since Node.js 22: the next start needn't compile everything again.
  module.enableCompileCache?.();
  module.createRequire(import.meta.url)('../build/main.js');
});
