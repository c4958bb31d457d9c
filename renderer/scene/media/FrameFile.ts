import { describeExportFailure } from '../../../bridge/exportFailures';
import { STORED_FRAMES_START } from '../../../bridge/records/nativeExport';

/** In the page's private file system. */
const FOLDER = 'frames';
/** Trial files aren't locked, and the main process may be reading one for another export. */
const TRIAL = 'trial ';
/** Creating a file takes a few milliseconds. */
const CREATION_MS = 1000;

/** Direct access to a file, which only threads have. It is missing in the page's own types. */
interface FileAccess {
  write(data: Uint8Array<ArrayBuffer>, options: { at: number }): number;
  close(): void;
}

type ThreadFileHandle = FileSystemFileHandle & { createSyncAccessHandle(): Promise<FileAccess> };

async function openFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle(FOLDER, { create: true });
}

/** Deletes the files of exports and recordings that were broken off. */
export async function clearFrameFiles(): Promise<void> {
  const folder = await openFolder();
  for await (const name of folder.keys()) {
    // The files that are still in use are locked and can't be removed.
    if (!name.startsWith(TRIAL)) await folder.removeEntry(name).catch(() => {});
  }
}

/** Creates a small file, with which the main process finds out whether it can read such files. */
export async function createTrialFile(): Promise<{ name: string; remove(): Promise<void> }> {
  const folder = await openFolder();
  const name = TRIAL + crypto.randomUUID();
  const file = await folder.getFileHandle(name, { create: true });
  const stream = await file.createWritable();
  await stream.write(name);
  await stream.close();
  return { name, remove: () => folder.removeEntry(name) };
}

/**
 * Frames in a file that the main process reads too, in a thread. Writing one takes a fraction of a
 * millisecond, since the system keeps it in memory; sending it would take over thirty.
 */
export class FrameFile {
  private constructor(
    readonly name: string,
    private readonly folder: FileSystemDirectoryHandle,
    private readonly access: FileAccess,
  ) {}

  /**
   * Now and then the browser never answers a thread that creates its file while others do the same. Another
   * try gets its answer.
   */
  static async create(): Promise<FrameFile> {
    const tries: Promise<FrameFile | null>[] = [];
    for (;;) {
      tries.push(FrameFile.tryToCreate());
      const limit = new Promise<null>((resolve) => setTimeout(resolve, CREATION_MS, null));
      const file = await Promise.race([...tries, limit]);
      if (file) return file;
    }
  }

  private static async tryToCreate(): Promise<FrameFile> {
    const folder = await openFolder();
    const name = crypto.randomUUID();
    const file = await folder.getFileHandle(name, { create: true });
    const access = await (file as ThreadFileHandle).createSyncAccessHandle();
    access.write(new TextEncoder().encode(name), { at: 0 });
    return new FrameFile(name, folder, access);
  }

  write(frame: Uint8Array<ArrayBuffer>, place: number): void {
    const written = this.access.write(frame, { at: STORED_FRAMES_START + place * frame.length });
    if (written < frame.length) throw new Error(describeExportFailure('noRoom'));
  }

  async remove(): Promise<void> {
    this.access.close();
    await this.folder.removeEntry(this.name).catch(() => {});
  }
}
