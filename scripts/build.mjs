import { mkdirSync, readdirSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { argv, env } from 'node:process';
import { fileURLToPath } from 'node:url';
import {
  ensureInstalled,
  modifiedAt,
  projectRoot,
  requireUnusedCheckout,
  runScript,
} from './setup.mjs';

const targets = [
  {
    name: 'main process',
    sources: ['shell', 'bridge', 'main', 'scripts/build.mjs', 'package-lock.json'],
    stamp: 'build/.built',
    build: buildMainProcess,
  },
  {
    name: 'pages',
    sources: ['renderer', 'bridge', 'public', 'vite.config.ts', 'package-lock.json'],
    stamp: 'dist/.built',
    build: buildPages,
  },
];

function newestChange(path) {
  const changed = modifiedAt(path);
  let entries;
  try {
    entries = readdirSync(path, { withFileTypes: true });
  } catch {
    return changed;
  }
  return entries.reduce((newest, entry) => {
    if (/\.test\.tsx?$/.test(entry.name)) return newest;
    const child = join(path, entry.name);
    return Math.max(newest, entry.isDirectory() ? newestChange(child) : modifiedAt(child));
  }, changed);
}

/** Packages with native parts, those that are only loaded when they are needed, and unused parts. */
const leftOut = [
  'bufferutil',
  'dbus-native',
  'sharp',
  'undici',
  'utf-8-validate',
  // Of the X11 package.
  './keysyms',
  './xserver',
];

async function buildMainProcess() {
  const { build } = await import('esbuild');
  mkdirSync(join(projectRoot, 'build'), { recursive: true });
  writeFileSync(join(projectRoot, 'build/package.json'), '{ "type": "commonjs" }\n');
  const common = { absWorkingDir: projectRoot, bundle: true, sourcemap: 'linked', outdir: 'build' };
  await Promise.all([
    build({
      ...common,
      entryPoints: {
        main: 'main/index.ts',
        // Started by the former in a thread of its own.
        filterThread: 'shell/real/capture/filter/filterThread.ts',
      },
      platform: 'node',
      target: 'node20',
      // Node.js loads it in half the time that it needs for a module with imports.
      format: 'cjs',
      // One file is read sooner than the hundred that these packages consist of.
      external: leftOut,
      define: { 'import.meta.url': 'fileAddress' },
      banner: { js: "const fileAddress = require('node:url').pathToFileURL(__filename).href;" },
    }),
    // Installed in every page before the page's own code runs.
    build({
      ...common,
      entryPoints: { bridge: 'bridge/install.ts' },
      platform: 'browser',
      target: 'chrome120',
      format: 'iife',
      sourcemap: false,
    }),
  ]);
}

async function buildPages() {
  // A test run names itself there, and the pages would get React's slow version for development.
  env.NODE_ENV = 'production';
  const { build } = await import('vite');
  await build({ configFile: join(projectRoot, 'vite.config.ts'), logLevel: 'error' });
}

export async function buildStale({ force = false } = {}) {
  for (const { name, sources, stamp, build } of targets) {
    const startedAt = new Date();
    const newest = Math.max(...sources.map((source) => newestChange(join(projectRoot, source))));
    const stampPath = join(projectRoot, stamp);
    if (!force && modifiedAt(stampPath) > newest) continue;
    requireUnusedCheckout();
    console.log(`Building the ${name} …`);
    await build();
    writeFileSync(stampPath, '');
    // A file saved while the build ran is newer than what was built.
    utimesSync(stampPath, startedAt, startedAt);
  }
}

if (argv[1] === fileURLToPath(import.meta.url)) {
  await runScript(async () => {
    ensureInstalled();
    await buildStale({ force: argv.includes('--force') });
  });
}
