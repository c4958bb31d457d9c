import { type FileHandle, open, readdir } from 'node:fs/promises';
import { join } from 'node:path';

async function beginsWith(file: FileHandle, beginning: Buffer): Promise<boolean> {
  const { buffer } = await file.read(Buffer.alloc(beginning.length), 0, beginning.length, 0);
  return buffer.equals(beginning);
}

/** See `ShellApp.openPageFile`. The browser gives these files names of its own. */
export async function openPageFile(
  profileFolder: string,
  beginning: string,
): Promise<FileHandle | null> {
  const folder = join(profileFolder, 'Default', 'File System');
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  for (const entry of entries) {
    if (!entry.isFile()) continue;
    // The browser deletes others of its files meanwhile.
    const file = await open(join(entry.parentPath ?? entry.path, entry.name)).catch(() => null);
    if (!file) continue;
    if (await beginsWith(file, Buffer.from(beginning))) return file;
    await file.close();
  }
  return null;
}
