/*
 * Runs the setup scripts with a PATH that holds a made-up `npm` and nothing else, and checks what
 * they say about the network and about missing programs. `loadWith` has to come first in a test:
 * it makes the folder, stubs PATH and imports the scripts anew.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';

afterEach(() => void vi.unstubAllEnvs());

/** The scripts as they are where `npm` is this one, and nothing else is installed. */
async function loadWith(npm = 'exit 0') {
  const folder = mkdtempSync(join(tmpdir(), 'quillary-setup-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // Executable, because `isOnPath` asks for X_OK and would otherwise count `npm` as missing too.
  writeFileSync(join(folder, 'npm'), `#!/bin/sh\n${npm}\n`, { mode: 0o755 });
  vi.stubEnv('PATH', folder);
  vi.resetModules();
  // @ts-expect-error It runs before anything is installed, so it is plain JavaScript.
  return { ...(await import('./fittingNode.mjs')), ...(await import('./setup.mjs')) };
}

test.each([
  ['nobody answers', 'EAI_AGAIN', /seems to be offline\.$/],
  ['the answer comes too late', 'ETIMEDOUT', null],
  ['the registry knows no such question', 'E404', null],
])('a computer is called offline only where nobody answers: %s', async (_, code, complaint) => {
  const { requireNetwork } = await loadWith(`echo "npm ERR! code ${code}" >&2; exit 1`);
  if (complaint) expect(requireNetwork).toThrow(complaint);
  else expect(requireNetwork).not.toThrow();
});

test('everything that is missing is named at once; without fonts alone the program still starts', async () => {
  const { installPrograms } = await loadWith();
  // Not root, so `installPrograms` advises instead of installing.
  vi.spyOn(process, 'getuid').mockReturnValue(1000);
  const log = vi.spyOn(console, 'log').mockReturnValue();
  // `fc-list` isn't on this PATH either, so `hasFont` gets no output and the font counts as
  // missing.
  const fonts = { 'fonts-noto-cjk': ['ko'] };
  expect(() => installPrograms({ npm: ['npm'], ffmpeg: ['ffmpeg'] }, fonts)).toThrow(
    /programs are missing: .* ffmpeg fonts-noto-cjk$/,
  );
  expect(log).not.toHaveBeenCalled();
  installPrograms({ npm: ['npm'] }, fonts);
  expect(log).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^Fonts .* fonts-noto-cjk$/));
});
