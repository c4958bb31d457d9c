import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { findHelpPage } from './scripts/findHelpPage.ts';

const root = fileURLToPath(new URL('.', import.meta.url));
const temporaryFolder = join(root, 'tests/tools/temporaryFolder.ts');

/** They measure how well sound, pictures and moments agree, which a busy machine spoils. */
const inRealTime = ['tests/recording.test.ts', 'tests/pages/previewSound.test.ts'];

const wholeProgram = {
  root,
  include: ['tests/**/*.test.ts'],
  globalSetup: [temporaryFolder, join(root, 'tests/tools/buildProgram.ts')],
  setupFiles: join(root, 'tests/tools/ownDesktop.ts'),
  // What they measure is spoiled now and then all the same.
  retry: 2,
  testTimeout: 120_000,
  hookTimeout: 120_000,
};

export default defineConfig({
  root: join(root, 'renderer'),
  publicDir: join(root, 'public'),
  cacheDir: join(root, 'node_modules/.vite'),
  plugins: [react(), tailwindcss()],
  define: { helpPageOfBuild: JSON.stringify(findHelpPage(root)) },
  worker: { format: 'es' },
  build: {
    outDir: join(root, 'dist'),
    emptyOutDir: true,
    target: 'chrome120',
    chunkSizeWarningLimit: 4000,
  },
  test: {
    silent: 'passed-only',
    reporters: ['default', join(root, 'scripts/closingLine.ts')],
    projects: [
      {
        extends: true,
        test: {
          name: 'units',
          root,
          globalSetup: temporaryFolder,
          include: ['{shell,bridge,main,renderer,scripts}/**/*.test.{ts,tsx}'],
          // Those that work on real media need seconds on a busy machine.
          testTimeout: 30_000,
          expect: { poll: { timeout: 20_000 } },
        },
      },
      {
        extends: true,
        test: {
          ...wholeProgram,
          name: 'program',
          exclude: inRealTime,
          // Each file has a screen, a home and a sound server of its own; the program itself uses
          // several cores.
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          ...wholeProgram,
          name: 'program in real time',
          include: inRealTime,
          fileParallelism: false,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
