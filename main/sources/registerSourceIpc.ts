/*
 * Answers the pages' requests about capture sources: listing them, choosing one, opening the
 * picker and highlighting a choice. Lists pass through a short-lived cache, while the choice is
 * kept in `activeMedia`, where later requests read it. Choosing also tells the pages and puts the
 * picker away.
 */
import type { CaptureSource, CaptureSourceQuery } from '../../bridge/records/recording';
import type { MainContext } from '../context';
import { raiseCaptureWindow } from '../recording/raiseCaptureWindow';
import { readWindowBounds } from '../recording/windowBounds';
import { listCaptureSources } from './listCaptureSources';
import { showSourceHighlight } from './sourceHighlight';

const cacheMs = 1200;

/** Several pages ask for the same list at once when the launch bar opens. */
function createSourceCache(list: (query: CaptureSourceQuery) => Promise<CaptureSource[]>) {
  // Only the latest list is kept, so a different question replaces it.
  let cached: { key: string; expiresAt: number; sources: CaptureSource[] } | null = null;
  return async (query: CaptureSourceQuery) => {
    const { types, thumbnailSize, fetchWindowIcons } = query;
    // The order of `types` is part of the key: the same kinds in reverse order are a new question.
    const key = JSON.stringify({ types, thumbnailSize, fetchWindowIcons });
    if (cached?.key === key && performance.now() < cached.expiresAt) return cached.sources;
    const sources = await list(query);
    // The time runs from the arrival of the list, so a slow listing doesn't use up its own
    // lifetime. A listing that throws leaves the former entry as it was.
    cached = { key, expiresAt: performance.now() + cacheMs, sources };
    return sources;
  };
}

export function registerSourceIpc(context: MainContext): void {
  const { ipc, shell, windows, activeMedia } = context;
  const getSources = createSourceCache((query) => listCaptureSources(shell, query));

  ipc.handle('get-sources', (_, query) => {
    // Anything but an array is dropped from `types`, which then means both kinds.
    const { types, ...others } = query ?? {};
    return getSources(Array.isArray(types) ? { ...others, types } : others);
  });

  ipc.handle('get-desktop-asks-for-source', () => shell.capture.asksUser);

  ipc.handle('select-source', async (_, source) => {
    // Raising comes first: if it fails, the former choice stands and the picker stays open.
    await raiseCaptureWindow(shell, source);
    activeMedia.selectedSource = source;
    ipc.broadcast('selected-source-changed', source);
    windows.closeSourceSelectorWindow();
    windows.revealHudWindow();
    return source;
  });

  ipc.handle('get-selected-source', () => activeMedia.selectedSource);

  ipc.handle('open-source-selector', () => {
    // A second request brings the open picker forward instead of creating another.
    const selector = windows.getSourceSelectorWindow();
    if (selector) selector.focus();
    else windows.createSourceSelectorWindow();
  });

  ipc.handle('switch-to-editor', async () => {
    console.log('[switch-to-editor] Opening editor window');
    windows.closeSourceSelectorWindow();
    await windows.openChosenDocument();
  });

  ipc.handle('show-source-highlight', async (_, source) => {
    try {
      // A border that couldn't be drawn and an error look the same to the page; only the log tells
      // them apart.
      const success = await showSourceHighlight(context, source, (chosen) =>
        readWindowBounds(shell, chosen),
      );
      return { success };
    } catch (error) {
      console.error('Failed to show source highlight:', error);
      return { success: false };
    }
  });
}
