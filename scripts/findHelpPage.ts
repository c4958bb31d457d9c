import { spawnSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

function readBugsPage(folder: string): string | undefined {
  const { bugs } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  // npm allows both forms.
  return typeof bugs === 'string' ? bugs : bugs?.url;
}

function readCloneAddress(folder: string) {
  const args = ['config', '--local', '--get', 'remote.origin.url'];
  return spawnSync('git', args, { cwd: folder, encoding: 'utf8' }).stdout?.trim();
}

/**
 * The web page where users of this checkout can report what is wrong: that of the package, else the one
 * that the checkout was cloned from. Null where there is none, as for a clone of a folder.
 */
export function findHelpPage(folder: string): string | null {
  const address = readBugsPage(folder) || readCloneAddress(folder) || '';
  if (!/^https?:\/\//i.test(address) || !URL.canParse(address)) return null;
  const page = new URL(address);
  // Whoever clones with a name and a password has them in the address.
  page.username = '';
  page.password = '';
  return page.href;
}
