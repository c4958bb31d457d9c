/*
 * Writes log entries with a time stamp to a file. Each write is chained to the one before, so
 * entries keep their order although callers don't wait for them.
 */
import { appendFile, mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { MainContext } from '../../context';

export interface UpdaterLog {
  readonly path: string;
  write(message: string, error?: unknown): void;
}

export function createUpdaterLog({
  shell,
  directories,
}: Pick<MainContext, 'shell' | 'directories'>): UpdaterLog {
  // A blank variable trims to an empty string and falls back to the default, hence || and not ??.
  const path =
    shell.env.QUILLARY_UPDATER_LOG_PATH?.trim() || join(directories.userData, 'updater.log');
  let writing = Promise.resolve();
  return {
    path,
    write(message, error) {
      const reason = error instanceof Error ? (error.stack ?? String(error)) : error;
      const entry = [new Date().toISOString(), message, reason].filter(Boolean).join(' ');
      // The catch belongs to the chain, so one failed entry doesn't stop those after it.
      writing = writing
        .then(async () => {
          await mkdir(dirname(path), { recursive: true });
          await appendFile(path, `${entry}\n`);
        })
        .catch((failure) => console.error('Failed to write updater log:', failure));
    },
  };
}
