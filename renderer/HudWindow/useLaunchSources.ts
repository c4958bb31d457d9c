/*
 * Holds what the launch bar shows about the capture source and the project library, and gives it
 * the handlers that change them. The source comes from the bridge at mount, from the bridge's
 * change event and from handleSourceSelect, which all write to the same state. The library stays
 * empty until refreshProjectLibrary is called. The opening handlers switch to the editor only
 * after the bridge has reported success.
 */
import { useEffect, useState } from 'react';
import { findBridge, getBridge } from '../../bridge/page';
import type { ProjectLibrary } from '../../bridge/records/projects';
import type { CaptureSource } from '../../bridge/records/recording';
import { isWindowSource } from '../SourceSelector/captureSource';
import { showMessage } from './messages';

/**
 * Stands in for a source that is null or has an empty name. hasSelectedSource tells this apart
 * from a source that is really called "Screen".
 */
const noSource = 'Screen';

/** A dismissed dialog isn't reported as a failure. */
async function tellFailure({ canceled, message }: { canceled?: boolean; message?: string }) {
  if (!canceled && message) await showMessage(message);
}

async function openVideoFile(): Promise<void> {
  const bridge = getBridge();
  const picked = await bridge.openVideoFilePicker({ includeProjects: true });
  if (!picked.success) {
    await tellFailure(picked);
    return;
  }
  // A chosen project is already the current document.
  if (picked.kind === 'media') await bridge.setCurrentVideoPath(picked.path);
  // Awaited last, so the path of a picked video is stored before the editor comes up, and a
  // rejected call above leaves the launch bar in place.
  await bridge.switchToEditor();
}

async function openProjectFromLibrary(path: string): Promise<void> {
  const bridge = getBridge();
  const opened = await bridge.openProjectFileAtPath(path);
  if (opened.success) await bridge.switchToEditor();
  else await tellFailure(opened);
}

/** Failures without a reason aren't reported; the launch bar stays as it was. */
const quietly =
  <Args extends unknown[]>(operation: (...args: Args) => Promise<void>) =>
  (...args: Args) =>
    operation(...args).catch(() => {});

/** What can be recorded and opened from the launch bar. */
export function useLaunchSources() {
  const [source, setSource] = useState<CaptureSource | null>(null);
  const [projectLibrary, setProjectLibrary] = useState<ProjectLibrary>({ entries: [] });

  // The source picker's own window chooses too.
  useEffect(() => {
    const bridge = findBridge();
    // If the bridge lacks this method, the whole chain is skipped, "then" included. A rejected
    // call leaves the source at null.
    bridge.getSelectedSource?.().then(setSource, () => {});
    // What the subscription returns becomes the cleanup of the effect, so it has to be handed back
    // here.
    return bridge.onSelectedSourceChanged?.(setSource);
  }, []);

  async function handleSourceSelect(source: CaptureSource): Promise<void> {
    const bridge = getBridge();
    // Awaited before the state changes: if the bridge rejects the choice, the bar goes on showing
    // the earlier source.
    await bridge.selectSource(source);
    setSource(source);
    // Only the highlight gets the joined name: appName "Mail" and name "Inbox" give "Mail —
    // Inbox", while the state keeps "Inbox".
    const name = source.appName ? `${source.appName} — ${source.name}` : source.name;
    bridge.showSourceHighlight({ ...source, name }).catch(() => {});
  }

  async function refreshProjectLibrary(): Promise<void> {
    const listing = await getBridge().listProjectFiles();
    // A listing that fails keeps the entries that are already shown.
    if (listing.success) setProjectLibrary(listing);
  }

  return {
    selectedSource: source?.name || noSource,
    hasSelectedSource: Boolean(source?.name),
    isWindowSelected: source !== null && isWindowSource(source),
    projectLibraryEntries: projectLibrary.entries,
    areProjectsOutOfReach: projectLibrary.isOutOfReach,
    handleSourceSelect,
    openVideoFile: quietly(openVideoFile),
    openProjectFromLibrary: quietly(openProjectFromLibrary),
    refreshProjectLibrary: quietly(refreshProjectLibrary),
  };
}
