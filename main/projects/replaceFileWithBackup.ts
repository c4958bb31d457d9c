import { randomUUID } from 'node:crypto';
import { type FileHandle, open, readdir, rename, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { Platform } from '../../shell';
import { deleteFile } from '../ground/deleteFile';
import { followLinks } from '../ground/localPaths';
import { openPlainFile } from '../ground/plainFile';
import { projectBackupPath, projectThumbnailPath } from './projectPaths';

const errorCode = (error: unknown) => (error as NodeJS.ErrnoException).code;

/** Errors of file systems that can't flush a folder, or know no permissions. Nothing more can be done there. */
const unsupported = new Set([
  'EACCES',
  'EINVAL',
  'EISDIR',
  'ENOSYS',
  'ENOTSUP',
  'EOPNOTSUPP',
  'EPERM',
]);

const isUnsupported = (error: unknown) => unsupported.has(errorCode(error) ?? '');

async function withFile<T>(opening: Promise<FileHandle>, use: (file: FileHandle) => Promise<T>) {
  const file = await opening;
  try {
    return await use(file);
  } finally {
    await file.close();
  }
}

/** Creates the file and returns once its content is on the disk, not only on its way there. */
async function writeNewFile(path: string, content: string | Uint8Array, mode: number | null) {
  await withFile(open(path, 'wx', mode ?? undefined), async (file) => {
    if (mode !== null) {
      await file.chmod(mode).catch((error) => {
        if (!isUnsupported(error)) throw error;
      });
    }
    await file.writeFile(content);
    await file.sync();
  });
}

async function readMode(path: string): Promise<number | null> {
  try {
    return (await stat(path)).mode & 0o7777;
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null;
    throw error;
  }
}

async function flushFolder(folder: string) {
  try {
    await withFile(open(folder, 'r'), (file) => file.sync());
  } catch (error) {
    if (!isUnsupported(error)) throw error;
  }
}

/** What a save leaves behind when the program is killed in the middle of it. */
const temporaryName = /^\.quillary-(project|backup)-\d+-[\da-f-]{36}\.tmp$/;
const abandonedAfterMs = 60 * 60 * 1000;

export async function removeAbandonedTemporaries(folder: string): Promise<void> {
  const names = await readdir(folder).catch(() => []);
  for (const name of names.filter((name) => temporaryName.test(name))) {
    const path = join(folder, name);
    const isAbandoned = await stat(path).then(
      ({ mtimeMs }) => Date.now() - mtimeMs > abandonedAfterMs,
      () => false,
    );
    if (isAbandoned) await deleteFile(path).catch(() => {});
  }
}

/**
 * Replaces a file in one step: whenever the power fails, the path holds the old text or the new
 * one, whole. The text before it stays beside it as "<path>.bak".
 */
export async function replaceFileWithBackup(
  path: string,
  text: string,
  platform: Platform,
): Promise<void> {
  // The file may be a link to a project elsewhere, which is then the file to replace.
  const file = await followLinks(path);
  const temporary = (kind: 'project' | 'backup', neighbour: string) =>
    join(dirname(neighbour), `.quillary-${kind}-${process.pid}-${randomUUID()}.tmp`);
  const newProject = temporary('project', file);
  const newBackup = temporary('backup', path);
  const mode = await readMode(path);
  // Where the name leaves no room for that of the project's picture, this fails before anything is written.
  await readMode(projectThumbnailPath(path));
  const before =
    mode === null ? null : await withFile(openPlainFile(path), (file) => file.readFile());
  // The backup would become the same text, too.
  if (before?.equals(Buffer.from(text))) return;
  try {
    await writeNewFile(newProject, text, mode);
    if (before !== null) {
      await writeNewFile(newBackup, before, mode);
      await rename(newBackup, projectBackupPath(path));
    }
    await rename(newProject, file);
    // A backup without its project belonged to another one; until now it was the only copy.
    if (mode === null) await deleteFile(projectBackupPath(path));
    if (platform !== 'win32') await flushFolder(dirname(file));
  } finally {
    await Promise.all([newProject, newBackup].map((left) => deleteFile(left).catch(() => {})));
  }
}
