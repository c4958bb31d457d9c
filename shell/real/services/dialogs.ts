import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { statSync } from 'node:fs';
import { text } from 'node:stream/consumers';
import {
  type Environment,
  type FileDialogOptions,
  type FileFilter,
  type MessageBoxOptions,
  MissingProgramError,
  type ShellDialogs,
  type ShellWindow,
  type Unsubscribe,
} from '../../index';
import type { Activation } from '../x11/activateWindowOf';

interface DialogParts {
  env: Environment;
  /** The X11 id of a window, so that a dialog stands above it. */
  getNativeId(window: ShellWindow): number | null;
  /** Brings the window of a process to the front once it has one, and keeps it above its parent. */
  activateWindowOf(pid: number, activation: Activation): Unsubscribe;
}

type Asker = Pick<FileDialogOptions, 'title' | 'isUnexpected'> & { parent?: ShellWindow | null };

const kinds = { info: '--info', question: '--info', warning: '--warning', error: '--error' };

/** Zenity reads markup, and escapes such as "\n". */
const escapeText = (plain: string) =>
  plain
    .replaceAll('\\', '\\\\')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;');

function describe({ message, detail }: MessageBoxOptions): string {
  if (!detail) return escapeText(message);
  return `<b>${escapeText(message)}</b>\n\n${escapeText(detail)}`;
}

/** File names are told apart by case, extensions shall not be. */
function toPattern(extension: string): string {
  if (extension === '*') return '*';
  const letters = extension.replace(/[a-z]/gi, (l) => `[${l.toLowerCase()}${l.toUpperCase()}]`);
  return `*.${letters}`;
}

function toFilter({ name, extensions }: FileFilter): string {
  return `--file-filter=${name.replaceAll('|', ' ')} | ${extensions.map(toPattern).join(' ')}`;
}

/** Without the slash a folder is shown selected in its parent, not opened. */
function withSlash(path: string): string {
  const isFolder = statSync(path, { throwIfNoEntry: false })?.isDirectory();
  return isFolder && !path.endsWith('/') ? `${path}/` : path;
}

const missingDialogs = () => new MissingProgramError('zenity', 'Install the package "zenity".');

/** What a launcher answers for a program that isn't there. */
const notFoundCode = 127;

/** "OK" and every other answer; all else is a failure. */
const answerCodes = [0, 1];

/**
 * Starts a dialog that ends with this program, also when this one is killed: nobody would be there to
 * take the answer.
 */
async function startDialog(args: string[], env: Environment) {
  // Not every system has the launcher.
  for (const launcher of [['setpriv', '--pdeathsig', 'TERM'], []]) {
    const [program = '', ...rest] = [...launcher, 'zenity', ...args];
    const dialog = spawn(program, rest, {
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    try {
      await once(dialog, 'spawn');
      return dialog;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
    }
  }
  throw missingDialogs();
}

/** The desktop's own dialogs, each a program that answers on its standard output. */
export function createDialogs({ env, getNativeId, activateWindowOf }: DialogParts): ShellDialogs {
  async function show(
    { title, parent, isUnexpected = false }: Asker,
    args: string[],
  ): Promise<{ isConfirmed: boolean; answer: string }> {
    const parentId = parent && !parent.isDestroyed() ? getNativeId(parent) : null;
    const attached = parentId ? [`--attach=${parentId}`, '--modal'] : [];
    const dialog = await startDialog([`--title=${title}`, ...attached, ...args], env);
    const stopActivating = activateWindowOf(dialog.pid!, { parent: parentId, isUnexpected });
    const endWithProgram = () => dialog.kill();
    process.once('exit', endWithProgram);
    try {
      const [[code], output, complaint] = await Promise.all([
        once(dialog, 'close'),
        text(dialog.stdout),
        text(dialog.stderr),
      ]);
      if (code === notFoundCode) throw missingDialogs();
      if (!answerCodes.includes(code))
        throw new Error(`The dialog has failed: ${complaint.trim()}`);
      return { isConfirmed: code === 0, answer: output.replace(/\n$/, '') };
    } finally {
      stopActivating();
      process.off('exit', endWithProgram);
    }
  }

  const asking = new Map<ShellWindow | null, Promise<string | null>>();

  async function choosePath(
    options: FileDialogOptions,
    ...flags: string[]
  ): Promise<string | null> {
    const { parent, isUnexpected } = options;
    // Whoever clicks twice gets one dialog. What the user didn't ask for just now waits for its turn.
    while (asking.has(parent)) {
      if (!isUnexpected) return null;
      await asking.get(parent)!.catch(() => null);
    }
    const answer = askForPath(options, flags).finally(() => asking.delete(parent));
    asking.set(parent, answer);
    return answer;
  }

  async function askForPath(
    options: FileDialogOptions,
    flags: readonly string[],
  ): Promise<string | null> {
    const { defaultPath } = options;
    const { isConfirmed, answer } = await show(options, [
      '--file-selection',
      ...flags,
      ...(defaultPath ? [`--filename=${withSlash(defaultPath)}`] : []),
      ...(options.filters ?? []).map(toFilter),
    ]);
    return isConfirmed && answer ? answer : null;
  }

  return {
    async showMessageBox(options) {
      const { buttons, defaultId = 0, cancelId = buttons.length - 1 } = options;
      const others = buttons.filter((_, index) => index !== defaultId);
      const { isConfirmed, answer } = await show(options, [
        kinds[options.kind],
        `--text=${describe(options)}`,
        `--ok-label=${buttons[defaultId] ?? 'OK'}`,
        ...others.map((button) => `--extra-button=${button}`),
      ]);
      if (isConfirmed) return defaultId;
      return buttons.includes(answer) ? buttons.indexOf(answer) : cancelId;
    },
    openFile: (options) => choosePath(options),
    chooseFolder: (options) => choosePath(options, '--directory'),
    saveFile: (options) => choosePath(options, '--save', '--confirm-overwrite'),
  };
}
