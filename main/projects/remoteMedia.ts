import { join } from 'node:path';
import type { ShellWindow } from '../../shell';
import type { MainContext } from '../context';
import { createJsonFileStore } from '../ground/jsonFileStore';
import { say } from '../texts/say';
import { isUnattendedExport } from '../windows/editor/editorWindowQuery';

/**
 * Asks which of the pictures, films and sounds that a project takes from the web may be loaded: all
 * or none. Their sender learns that the project was opened, so the user is asked once for each
 * project.
 */
type AskForRemoteMedia = (
  projectPath: string,
  urls: readonly string[],
  asker: ShellWindow,
) => Promise<readonly string[]>;

export function createRemoteMediaQuestion({
  shell,
  directories,
}: Pick<MainContext, 'shell' | 'directories'>): AskForRemoteMedia {
  const agreements = createJsonFileStore(join(directories.userData, 'remote-media.json'));
  /**
   * Kept until the program ends, because the editor loads a project once more after it was chosen.
   */
  const refusals = new Set<string>();

  return async (projectPath, urls, asker) => {
    if (urls.length === 0) return urls;
    const agreed = (await agreements.read())[projectPath];
    if (Array.isArray(agreed) && urls.every((url) => agreed.includes(url))) return urls;
    if (refusals.has(projectPath)) return [];
    if (isUnattendedExport(shell.env)) {
      console.warn('[smoke-export] Left out what the project takes from the web:', urls);
      return [];
    }
    const hosts = [...new Set(urls.map((url) => new URL(url).host))];
    const answer = await shell.dialogs
      .showMessageBox({
        kind: 'question',
        title: say('Media from the Web'),
        message: say('This project shows or plays files from the web.'),
        detail: say('If you load them, {{hosts}} will know that you have opened it.', {
          hosts: hosts.join(', '),
        }),
        buttons: [say('Load Them'), say('Leave Them Out')],
        defaultId: 1,
        cancelId: 1,
        parent: asker,
      })
      .catch((error: unknown) =>
        console.error('[projects] The user could not be asked about files from the web:', error),
      );
    if (answer !== 0) {
      refusals.add(projectPath);
      return [];
    }
    await agreements.update({ [projectPath]: urls });
    return urls;
  };
}
