import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { findHelpPage } from './findHelpPage';

test('users can write to where the program was cloned from, if that is a web page', () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillary-clone-'));
  const describe = (details: object) =>
    writeFileSync(join(folder, 'package.json'), JSON.stringify(details));
  describe({});
  const git = (...args: string[]) => execFileSync('git', args, { cwd: folder });
  expect(findHelpPage(folder)).toBeNull();
  git('init', '--quiet');
  git('remote', 'add', 'origin', 'https://ann:secret@code.example/quillary.git');
  expect(findHelpPage(folder)).toBe('https://code.example/quillary.git');
  describe({ bugs: { url: 'https://help.example/' } });
  expect(findHelpPage(folder)).toBe('https://help.example/');
  describe({});
  for (const address of ['git@code.example:quillary.git', '/srv/quillary']) {
    git('remote', 'set-url', 'origin', address);
    expect(findHelpPage(folder)).toBeNull();
  }
});
