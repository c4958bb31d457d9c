import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Environment } from '../../index';

/**
 * Shows why the program can't start to someone who has no terminal open. The dialog outlives us, and
 * nothing else may work, so it is tried with whatever program is there.
 */
export async function tellStartFailure(env: Environment, message: string): Promise<void> {
  if (!env.DISPLAY && !env.WAYLAND_DISPLAY) return;
  const dialogs: [program: string, ...args: string[]][] = [
    ['zenity', '--error', '--no-markup', '--width=400', '--title=Quillary', `--text=${message}`],
    ['kdialog', '--title', 'Quillary', '--error', message],
    ['xmessage', '-center', message],
  ];
  for (const [program, ...args] of dialogs) {
    const dialog = spawn(program, args, { env, stdio: 'ignore', detached: true });
    dialog.unref();
    const isThere = await once(dialog, 'spawn').then(
      () => true,
      () => false,
    );
    if (isThere) return;
  }
}
