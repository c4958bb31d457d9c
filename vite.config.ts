import { availableParallelism } from 'node:os';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import tailwindcss from '@tailwindcss/vite';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { BaseSequencer, type TestSpecification } from 'vitest/node';
import { findHelpPage } from './scripts/findHelpPage.ts';

const root = fileURLToPath(new URL('.', import.meta.url));
const temporaryFolder = join(root, 'tests/tools/temporaryFolder.ts');

/** They measure how well sound, pictures and moments agree, which a busy machine spoils. */
const inRealTime = [
  'tests/busyRecording.test.ts',
  'tests/inStep.test.ts',
  'tests/unplugged.test.ts',
  'tests/pages/previewSound.test.ts',
];

/** Others can run beside them, but not if these begin last. "previewRules" takes long to load. */
const longest = [
  ...['exportFrames', 'export', 'helperRecording', 'recording', 'unplugged', 'demo'],
  'previewRules',
];

/** Vitest knows how long files take from the last run; at first, it begins with the largest. */
class LongestFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const isLong = ({ moduleId }: TestSpecification) =>
      longest.includes(basename(moduleId, '.test.ts'));
    const sorted = await super.sort(files);
    return [...sorted.filter(isLong), ...sorted.filter((file) => !isLong(file))];
  }
}

const units = {
  root,
  globalSetup: temporaryFolder,
  // Those that work on real media need seconds on a busy machine.
  testTimeout: 30_000,
  // Timers and connections of one file can reach into the next, since they share a process.
  retry: 1,
  expect: { poll: { timeout: 20_000 } },
};

const wholeProgram = {
  root,
  include: ['tests/**/*.test.ts'],
  globalSetup: [temporaryFolder, join(root, 'tests/tools/buildProgram.ts')],
  setupFiles: join(root, 'tests/tools/ownDesktop.ts'),
  // Each file has a screen, a home and a sound server of its own; the program itself uses several
  // processors.
  maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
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
    // As the program does it: each start of FFmpeg costs twice as much without it.
    env: { OPENBLAS_NUM_THREADS: '1' },
    sequence: { sequencer: LongestFirst },
    silent: 'passed-only',
    reporters: ['default', join(root, 'scripts/closingLine.ts')],
    projects: [
      {
        extends: true,
        test: {
          ...units,
          name: 'units',
          include: ['{shell,bridge,main,scripts}/**/*.test.ts'],
          // Loading everything anew for each file would take as long as the tests. They replace no
          // modules, which others would get as well.
          isolate: false,
        },
      },
      {
        extends: true,
        test: {
          ...units,
          name: 'units of pages',
          include: ['renderer/**/*.test.{ts,tsx}'],
          // A fresh context for each file instead of a fresh process. The others would take errors of
          // Node.js for foreign ones there.
          pool: 'vmForks',
        },
      },
      {
        extends: true,
        test: {
          ...wholeProgram,
          name: 'program',
          exclude: inRealTime,
          sequence: { groupOrder: 1 },
        },
      },
      {
        extends: true,
        test: {
          ...wholeProgram,
          name: 'program in real time',
          include: inRealTime,
          sequence: { groupOrder: 2 },
        },
      },
    ],
  },
});
