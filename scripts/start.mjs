import { buildStale } from './build.mjs';
import { ensureInstalled, runScript } from './setup.mjs';

await runScript(async () => {
  ensureInstalled();
  await buildStale();
  await import('../build/main.js');
});
