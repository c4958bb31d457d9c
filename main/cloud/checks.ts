import { dirname, resolve } from 'node:path';

/** What pages ask for is checked before it becomes a part of an address or a path. */

export function requireText(value: unknown, label: string): string {
  if (typeof value !== 'string' || value.trim() === '') throw new Error(`Invalid ${label}`);
  return value;
}

export function requireSessionId(value: unknown): string {
  const id = requireText(value, 'sessionId');
  if (!/^[\w-]{1,80}$/.test(id)) throw new Error('Invalid sessionId');
  return id;
}

/** A page can't have any other file uploaded. */
export function requireProxyRenderPath(value: unknown, proxyFolder: string): string {
  const path = resolve(requireText(value, 'filePath'));
  if (dirname(path) !== resolve(proxyFolder)) {
    throw new Error('Only Quillary proxy renders can be uploaded');
  }
  return path;
}
