/*
 * Finds the native helper programs that the recorder runs, and builds the macOS ones with swiftc
 * when a development checkout has none that is current. A packaged macOS app accepts the shipped
 * binary alone and throws when it can't be run. Elsewhere the source's modification time decides
 * between the shipped binary, an earlier build under userData and a fresh compile. The Windows
 * lookup builds nothing: it takes the first runnable path or answers null.
 */
import { constants } from 'node:fs';
import { access, mkdir, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Shell } from '../../../shell';
import { nativeBinaryPath } from '../../ffmpeg/nativePrograms';
import { ProgramError, type RunProgram, runProgram } from '../../ground/runProgram';
import { say } from '../../texts/say';

/** The programs for macOS, by their files; each has one source file. */
const macPrograms = {
  'quillary-screencapturekit-helper': {
    source: 'ScreenCaptureKitRecorder.swift',
    label: 'native ScreenCaptureKit helper',
  },
  'quillary-window-list': {
    source: 'ScreenCaptureKitWindowList.swift',
    label: 'native ScreenCaptureKit window list helper',
  },
  'quillary-native-cursor-monitor': {
    source: 'NativeCursorMonitor.swift',
    label: 'native cursor monitor helper',
  },
  'quillary-system-cursors': {
    source: 'SystemCursorAssets.swift',
    label: 'system cursor helper',
  },
} as const;

type MacProgram = keyof typeof macPrograms;

const compileMs = 120_000;

type Places = Pick<Shell, 'app' | 'platform'>;

/**
 * Null stands for a file whose stat fails, so a missing file is an answer here and not an error.
 */
const readModifiedAt = (path: string) =>
  stat(path).then(
    ({ mtimeMs }) => mtimeMs,
    () => null,
  );

/**
 * On Windows, Node treats X_OK like a plain check that the file exists.
 */
const isRunnable = (path: string) =>
  access(path, constants.X_OK).then(
    () => true,
    () => false,
  );

export function macProgramSource({ app }: Places, name: MacProgram): string {
  return join(app.getFolder('application'), 'native', macPrograms[name].source);
}

async function compile(source: string, output: string, label: string, run: RunProgram) {
  try {
    await run('swiftc', ['-O', source, '-o', output], { timeoutMs: compileMs });
  } catch (error) {
    // What swiftc printed tells more than the exit does; the label steps in when nothing was
    // printed or the error is of another kind.
    const printed = error instanceof ProgramError ? error.printed : '';
    throw new Error(printed || `Failed to compile ${label}`, { cause: error });
  }
}

/**
 * The path of a program that can be run. In a development checkout it is built anew after each
 * change of its source.
 */
export async function ensureMacProgram(
  shell: Places,
  name: MacProgram,
  run: RunProgram = runProgram,
): Promise<string> {
  const { label } = macPrograms[name];
  const packaged = nativeBinaryPath(shell, name);
  const isPackaged = await isRunnable(packaged);
  if (shell.app.isPackaged) {
    if (isPackaged) return packaged;
    throw new Error(
      say('{{program}} is missing from this app build ({{path}}). Reinstall or update the app.', {
        program: label,
        path: packaged,
      }),
    );
  }
  const source = macProgramSource(shell, name);
  const changedAt = await readModifiedAt(source);
  // Without a source nothing can be outdated. A program that isn't there counts as changed at 0,
  // older than its source, and equal times count as current.
  const isUpToDate = async (path: string) =>
    changedAt === null || ((await readModifiedAt(path)) ?? 0) >= changedAt;
  if (isPackaged && (await isUpToDate(packaged))) return packaged;
  // This has to come before the check of the built program: with no source time, isUpToDate would
  // also accept a path where nothing was ever built.
  if (changedAt === null) throw new Error(`${label} source is unavailable: ${source}`);

  const built = join(shell.app.getFolder('userData'), 'native-tools', name);
  if (await isUpToDate(built)) return built;
  await mkdir(dirname(built), { recursive: true });
  await compile(source, built, label, run);
  return built;
}

const windowsPrograms = {
  'wgc-capture.exe': 'wgc-capture',
  'cursor-monitor.exe': 'cursor-monitor',
} as const;

type WindowsProgram = keyof typeof windowsPrograms;

/** Null when neither the shipped program nor one that was built here is there. */
export async function findWindowsProgram(
  shell: Places,
  name: WindowsProgram,
): Promise<string | null> {
  const project = join(shell.app.getFolder('application'), 'native', windowsPrograms[name]);
  // The shipped program wins over one built in the project folder.
  for (const path of [nativeBinaryPath(shell, name), join(project, 'build/Release', name)]) {
    if (await isRunnable(path)) return path;
  }
  return null;
}
