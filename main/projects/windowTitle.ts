import type { MainContext } from '../context';
import { readPlainFile } from '../ground/plainFile';
import { windowTitlePath } from '../ground/recordingFiles';
import { writeInPlace } from '../ground/replaceFile';

/**
 * Keeps beside a take what the recorded window is called now: it may have been chosen long ago. The title
 * can hold private words, and is only shown to the user.
 */
export async function keepWindowTitle(
  { shell, activeMedia }: Pick<MainContext, 'shell' | 'activeMedia'>,
  videoPath: string,
): Promise<void> {
  const chosen = activeMedia.selectedSource?.id;
  if (!chosen?.startsWith('window:')) return;
  const windows = await shell.capture.listSources({ types: ['window'] });
  const title = windows.find(({ id }) => id === chosen)?.name;
  if (title) await writeInPlace(windowTitlePath(videoPath), title);
}

/** Undefined unless a window with a title was recorded. */
export const readWindowTitle = (videoPath: string): Promise<string | undefined> =>
  readPlainFile(windowTitlePath(videoPath)).catch(() => undefined);
