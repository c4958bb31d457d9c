import { resolve } from 'node:path';
import { arch } from 'node:process';
import type { Shell } from '../../shell';
import { findOnSystem, isRunnable, nativeBinaryPath } from '../ffmpeg/nativePrograms';

/** The program that turns sound into text. */
const runtimeName = 'whisper-cli';
/**
 * Former names of the program. They are looked for only among the shipped programs, because other
 * programs on the system have these names, too.
 */
const formerNames = ['whisper-cpp', 'whisper', 'main'];

export class MissingRuntimeError extends Error {
  constructor(platform: string) {
    super(
      `No Whisper runtime was found for ${platform}/${arch}. This Quillary build is missing its bundled caption runtime. Reinstall or update Quillary, or select a whisper-cli executable in Caption settings.`,
    );
  }
}

/** Looked for at each run, so that one installed meanwhile is found without a restart. */
export function findWhisperRuntime(
  shell: Pick<Shell, 'app' | 'platform' | 'env'>,
  chosenPath?: string | null,
): string {
  const { platform, env } = shell;
  const fileOf = (name: string) => (platform === 'win32' ? `${name}.exe` : name);
  const packaged = [runtimeName, ...formerNames].map((name) =>
    nativeBinaryPath(shell, fileOf(name)),
  );
  const found = [chosenPath, ...packaged, env.WHISPER_CPP_PATH]
    .flatMap((path) => (path?.trim() ? [resolve(path.trim())] : []))
    .find(isRunnable);
  const program =
    found ?? findOnSystem(shell, fileOf(runtimeName)) ?? findOnSystem(shell, fileOf('whisper-cpp'));
  if (!program) throw new MissingRuntimeError(platform);
  return program;
}
