import { lstat } from 'node:fs/promises';
import { basename, extname, resolve } from 'node:path';
import { realpathOrNull } from '../ground/localPaths';

export const projectExtension = '.quillary';

export function isProjectFilePath(path: string): boolean {
  return extname(path).toLowerCase() === projectExtension;
}

export function projectThumbnailPath(projectPath: string): string {
  return `${projectPath}.preview.png`;
}

export function projectBackupPath(projectPath: string): string {
  return `${projectPath}.bak`;
}

export function projectNameOfPath(path: string): string {
  return isProjectFilePath(path) ? basename(path, extname(path)) : basename(path);
}

/** A name that every file system takes, or null when nothing of it remains. */
export function sanitizeProjectName(name: unknown): string | null {
  if (typeof name !== 'string') return null;
  const cleaned = name
    .trim()
    .replace(/\.quillary$/i, '')
    // Times and dates stay readable.
    .replace(/(?<=\d):(?=\d)/g, '.')
    .replace(/(?<=\d)\/(?=\d)/g, '-')
    .replace(/[<>:"/\\|?*]/g, '')
    // Runs of white space first: a line break separates words, other control characters don't.
    .replace(/\s+/g, ' ')
    .replace(/\p{Cc}/gu, '')
    // A dot at the start would hide the file.
    .replace(/^[. ]+|[. ]+$/g, '');
  return cleaned === '' ? null : cleaned;
}

export async function realpathOrResolved(path: string): Promise<string> {
  return (await realpathOrNull(path)) ?? resolve(path);
}

/** A link is another file than the one it leads to. */
export async function isSameFile(a: string, b: string): Promise<boolean> {
  try {
    const read = (path: string) => lstat(path, { bigint: true });
    const [first, second] = await Promise.all([read(a), read(b)]);
    return first.dev === second.dev && first.ino === second.ino;
  } catch {
    return false;
  }
}

/**
 * Whether both paths lead to the same project. Where the file system ignores the case of letters,
 * "Film" and "film" are one file although their paths differ.
 */
export async function isSameProjectPath(a: string, b: string): Promise<boolean> {
  const [first, second] = await Promise.all([realpathOrResolved(a), realpathOrResolved(b)]);
  if (first === second) return true;
  return first.toLowerCase() === second.toLowerCase() && (await isSameFile(first, second));
}
