import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { findHelpPage } from './scripts/findHelpPage.ts';

const root = fileURLToPath(new URL('.', import.meta.url));
const temporaryFolder = join(root, 'tests/tools/temporaryFolder.ts');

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
          name: 'program',
          root,
          include: ['tests/**/*.test.ts'],
          globalSetup: [temporaryFolder, join(root, 'tests/tools/buildProgram.ts')],
          setupFiles: join(root, 'tests/tools/ownDesktop.ts'),
          fileParallelism: false,
          // They measure sound and pictures in real time, which a busy machine spoils now and then.
          retry: 1,
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
