import type { IpcResult } from '../../bridge/records/ipcResult';
import type { ShellWindow, Unsubscribe } from '../../shell';
import type { MainContext } from '../app/context';
import { createExportStreams } from './exportStreams';
import { isInsideTempDirectory, type ManagedExportTemps } from './managedExportTemps';

async function answer<Fields extends object>(
  work: () => Promise<Fields>,
): Promise<IpcResult<Fields>> {
  try {
    return { success: true, ...(await work()) };
  } catch (error) {
    return { success: false, error: String(error) } as IpcResult<Fields>;
  }
}

export function registerExportStreamIpc(
  { ipc, shell, directories }: MainContext,
  temps: ManagedExportTemps,
) {
  const streams = createExportStreams(directories.temp, temps);
  const owners = new Map<string, Unsubscribe[]>();

  function release(streamId: string) {
    for (const unsubscribe of owners.get(streamId) ?? []) unsubscribe();
    owners.delete(streamId);
  }

  /** A page that is gone finishes nothing, so what it has written is of no use. */
  function abortWithPage(page: ShellWindow, streamId: string) {
    const abort = () => {
      release(streamId);
      streams.closeExportStreamFile(streamId, { abort: true }).catch(() => undefined);
    };
    owners.set(streamId, [page.on('closed', abort), page.page.on('crashed', abort)]);
  }

  ipc.handle('export-stream-open', (sender, request) =>
    answer(async () => {
      const stream = await streams.openExportStreamFile(request);
      abortWithPage(sender, stream.streamId);
      return stream;
    }),
  );
  ipc.handle('export-stream-write', (_, streamId, position, data) =>
    answer(async () => {
      await streams.writeExportStreamAt(streamId, position, data);
      return {};
    }),
  );
  ipc.handle('export-stream-close', (_, streamId, options) =>
    answer(async () => {
      const closed = await streams.closeExportStreamFile(streamId, options);
      release(streamId);
      return closed;
    }),
  );

  ipc.handle('discard-exported-temp', async (_, path) => {
    if (typeof path !== 'string' || path === '') {
      return { success: false, error: 'Invalid temp path' };
    }
    if (!isInsideTempDirectory(path, directories.temp) || !temps.isManagedExportTemp(path)) {
      return { success: false, error: 'Temp path is not an app-managed export temp' };
    }
    await temps.discardManagedExportTemp(path);
    return { success: true };
  });

  shell.app.onQuitCleanup(streams.cleanupExportStreams);
}
