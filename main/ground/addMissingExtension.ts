import { basename } from 'node:path';
import type { ShellDialogs } from '../../shell';
import { say } from '../texts/say';
import { exists } from './localPaths';

/**
 * Adds the extension that a typed file name lacks, and asks before an existing file would be
 * replaced: not every desktop's dialog does this. Null when the user wants to keep that file.
 */
export async function addMissingExtension(
  dialogs: Pick<ShellDialogs, 'showMessageBox'>,
  chosen: string,
  { title, extension }: { title: string; extension: string },
): Promise<string | null> {
  if (chosen.toLowerCase().endsWith(extension)) return chosen;
  const path = chosen + extension;
  if (!(await exists(path))) return path;
  const answer = await dialogs.showMessageBox({
    kind: 'warning',
    title,
    message: say('“{{name}}” already exists. Do you want to replace it?', {
      name: basename(path),
    }),
    buttons: [say('Replace'), say('Cancel')],
    defaultId: 1,
    cancelId: 1,
  });
  return answer === 0 ? path : null;
}
