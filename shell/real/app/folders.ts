import { readFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Environment, FolderName } from '../../index';

/** "XDG_DOWNLOAD_DIR="$HOME/Downloads"" and the like, as the desktop writes them. */
export function parseUserFolders(text: string, home: string): Map<string, string> {
  const lines = text.matchAll(/^\s*XDG_(\w+)_DIR="((?:\\.|[^"\\])*)"/gm);
  return new Map(
    [...lines].map(([, name, path]) => [
      name!,
      path!.replace(/\\(.)/g, '$1').replace(/^\$HOME(?=\/|$)/, home),
    ]),
  );
}

export function findFolders(
  env: Environment,
  name: string,
  application: string,
): Record<FolderName, string> {
  const home = env.HOME || homedir();
  const appData = env.XDG_CONFIG_HOME || join(home, '.config');
  let userFolders = new Map<string, string>();
  try {
    userFolders = parseUserFolders(readFileSync(join(appData, 'user-dirs.dirs'), 'utf8'), home);
  } catch {
    // A desktop without such a file keeps the usual names.
  }
  return {
    appData,
    userData: join(appData, name),
    temp: tmpdir(),
    lastingTemp: env.TMPDIR || '/var/tmp',
    downloads: userFolders.get('DOWNLOAD') ?? join(home, 'Downloads'),
    documents: userFolders.get('DOCUMENTS') ?? join(home, 'Documents'),
    resources: application,
    application,
  };
}
