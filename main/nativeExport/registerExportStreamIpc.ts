/*
 * Lets a page write a file in pieces over IPC: an open replies with a stream id, writes put data
 * at a position under that id, and a close ends the stream. Between open and close the stream
 * belongs to the page that opened it, with an abort for its file. A page can also have an exported
 * temp file deleted.
 */
import type { MainContext } from '../context';
import { createPageBelongings } from '../ground/pageBelongings';
import { answer } from './answer';
import { createExportStreams } from './exportStreams';
import type { ManagedExportTemps } from './managedExportTemps';

export function registerExportStreamIpc(
  { ipc, shell, directories }: MainContext,
  temps: ManagedExportTemps,
) {
  const streams = createExportStreams(directories, temps);
  const belongings = createPageBelongings();
  /** A file that its page can't finish any more is of no use. */
  const abort = (streamId: string) => streams.closeExportStreamFile(streamId, { abort: true });

  ipc.handle('export-stream-open', (sender, request) =>
    answer(async () => {
      const stream = await streams.openExportStreamFile(request);
      belongings.add(sender, stream.streamId, abort);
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
      // Comes after the close, so a close that fails leaves the stream with its page and its abort
      // stays possible.
      belongings.remove(streamId);
      return closed;
    }),
  );

  ipc.handle('discard-exported-temp', async (_, path) => {
    if (typeof path !== 'string' || path === '') {
      return { success: false, error: 'Invalid temp path' };
    }
    // The path is the page's word, so it has to be a known temp before it's deleted.
    if (!temps.isManagedExportTemp(path)) {
      return { success: false, error: 'Temp path is not an app-managed export temp' };
    }
    await temps.discardManagedExportTemp(path);
    return { success: true };
  });

  shell.app.onQuitCleanup(streams.cleanupExportStreams);
}
