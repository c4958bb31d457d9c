/*
 * Runs the real build script against a registry whose name can't be resolved, and expects a plain
 * message about the connection.
 */
import { writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createTestContext } from '../testContext';
import { installWhisperRuntime } from './installWhisperRuntime';

afterEach(() => {
  vi.unstubAllEnvs();
});

test('without a connection, a build says so instead of trying on', async () => {
  const folder = createTestContext().directories.temp;
  // The build would otherwise install these first.
  for (const tool of ['cmake', 'g++', 'make']) {
    writeFileSync(join(folder, tool), '#!/bin/sh\n', { mode: 0o755 });
  }
  // Both go into process.env, which installWhisperRuntime hands to the script; the folder comes
  // first, so its empty tools are found before real ones.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.stubEnv('npm_config_registry', 'https://packages.invalid/');
  const build = installWhisperRuntime(join(import.meta.dirname, '../..'), {
    signal: new AbortController().signal,
    onPercent() {},
  });
  await expect(build).rejects.toThrow('There is no internet connection.');
}, 30_000);
