/*
 * Works out the folders of an application, from environment variables where they are set and from
 * usual names under the home folder otherwise. `findFolders` takes the downloads and documents
 * folders from the desktop's own list, read by `parseUserFolders`, and stops with a `StartError`
 * when the temporary folder can't be written to.
 */
import { mkdtempSync, readFileSync, rmdirSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Environment, type FolderName, StartError } from '../../index';

/** "XDG_DOWNLOAD_DIR="$HOME/Downloads"" and the like, as the desktop writes them. */
export function parseUserFolders(text: string, home: string): Map<string, string> {
  const lines = text.matchAll(/^\s*XDG_(\w+)_DIR="((?:\\.|[^"\\])*)"/gm);
  // `$HOME` counts only before a slash or the end: with the home `/home/me`, `$HOME/Music` becomes
  // `/home/me/Music`, while `$HOMEWORK` stays. A name that occurs twice keeps its last path.
  return new Map(
    [...lines].map(([, name, path]) => [
      name!,
      path!.replace(/\\(.)/g, '$1').replace(/^\$HOME(?=\/|$)/, home),
    ]),
  );
}

/** The browser doesn't start without it, and would give a wrong reason. */
function findTemporaryFolder(): string {
  const folder = tmpdir();
  try {
    // Really creating a folder shows whether writing works.
    rmdirSync(mkdtempSync(join(folder, 'quillary-')));
    return folder;
  } catch {
    throw new StartError(
      `Quillary can’t write to the folder for temporary files, ${folder}. TMPDIR can name another one.`,
    );
  }
}

export function findFolders(
  env: Environment,
  name: string,
  application: string,
): Record<FolderName, string> {
  const home = env.HOME || homedir();
  // With `||`, an empty variable counts as unset.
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
    temp: findTemporaryFolder(),
    lastingTemp: env.TMPDIR || '/var/tmp',
    downloads: userFolders.get('DOWNLOAD') ?? join(home, 'Downloads'),
    documents: userFolders.get('DOCUMENTS') ?? join(home, 'Documents'),
    resources: application,
    application,
  };
}
