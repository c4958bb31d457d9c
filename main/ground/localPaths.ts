import { access, readlink, realpath } from 'node:fs/promises';
import { dirname, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

/** A trimmed local path from a path or a file URL; null for anything else. */
export function normalizeLocalPath(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const text = value.trim();
  if (text === '') return null;
  if (!/^file:\/\//i.test(text)) return text;
  try {
    return fileURLToPath(text);
  } catch {
    return text;
  }
}

/** Something of the web, not of this machine. */
export function isWebAddress(reference: string): boolean {
  return /^https?:\/\//i.test(reference) && URL.canParse(reference);
}

/** JSON that may begin with a byte-order mark. */
export function parseJsonText(text: string): unknown {
  return JSON.parse(text.startsWith('\uFEFF') ? text.slice(1) : text);
}

export function isPathInside(path: string, root: string): boolean {
  const resolvedPath = resolve(path);
  const resolvedRoot = resolve(root);
  const prefix = resolvedRoot.endsWith(sep) ? resolvedRoot : resolvedRoot + sep;
  return resolvedPath === resolvedRoot || resolvedPath.startsWith(prefix);
}

export async function realpathOrNull(path: string): Promise<string | null> {
  try {
    return await realpath(resolve(path));
  } catch {
    return null;
  }
}

/** Where a write through a link ends, also when there is no file yet: the link itself stays. */
export async function followLinks(path: string): Promise<string> {
  const real = await realpathOrNull(path);
  if (real !== null) return real;
  const target = await readlink(path).catch(() => null);
  return target === null ? path : resolve(dirname(path), target);
}

export function cursorTelemetryFilePath(videoPath: string): string {
  return `${videoPath}.cursor.json`;
}

export const exists = (path: string) =>
  access(path).then(
    () => true,
    () => false,
  );
