/*
 * Tries the browser search on a temporary folder that stands in for the system: `install` fills it
 * with commands, points PATH and HOME into it and gives back a search that cuts the temporary root
 * off its results.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { findBrowsers } from './findBrowser';

/** A system with nothing but these commands, by their path and content. */
function install(commands: Record<string, string>) {
  const root = mkdtempSync(join(tmpdir(), 'quillary-browsers-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  for (const [path, content] of Object.entries(commands)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    // A script has to name its snap by the full path in the temporary folder, because the search
    // takes that path out of the text and checks that it can be run.
    writeFileSync(join(root, path), content.replaceAll('ROOT', root));
    chmodSync(join(root, path), 0o755);
  }
  const env = { PATH: `${root}/usr/bin:${root}/snap/bin`, HOME: `${root}/home` };
  const find = () =>
    findBrowsers(env).map(({ program, ownFolder }) =>
      [program, ownFolder ?? 'anywhere'].map((path) => path.replace(root, '')),
    );
  return find;
}

const ubuntuCommand = '#!/bin/sh\nexec ROOT/snap/bin/chromium "$@"\n';
/**
 * Above the 10,000 bytes under which a file is read as a script, so this passes for an ordinary
 * program.
 */
const program = 'x'.repeat(20_000);

test('a snap gets its profile where it can write, and other browsers come first', () => {
  const snap = ['/snap/bin/chromium', '/home/snap/chromium/common'];
  const commands = { 'usr/bin/chromium-browser': ubuntuCommand, 'snap/bin/chromium': program };
  expect(install(commands)()[0]).toEqual(snap);
  expect(install({ ...commands, 'usr/bin/google-chrome': program })()[0]).toEqual([
    '/usr/bin/google-chrome',
    'anywhere',
  ]);
});

test('a command whose snap was never installed is no browser', () => {
  const find = install({ 'usr/bin/chromium-browser': ubuntuCommand });
  expect(find).toThrow('Install Chromium');
});
