import { access, readlink, realpath } from 'node:fs/promises';
import { dirname, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

function pathOfUrl(text: string): string {
  if (!/^file:\/\//i.test(text)) return text;
  try {
    return fileURLToPath(text);
  } catch {
    return text;
  }
}

/** What the system opens has a shorter path, and no zero in it. */
const tooLongBytes = 4096;

/** A trimmed local path from a path or a file URL; null for anything else. */
export function normalizeLocalPath(value: unknown): string | null {
  if (typeof value !== 'string') return null;
  const path = pathOfUrl(value.trim());
  const isPath = path !== '' && !path.includes('\0') && Buffer.byteLength(path) < tooLongBytes;
  return isPath ? path : null;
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
