import type { StoreApi } from 'zustand/vanilla';
import { findBridge } from '../../../../bridge/page';
import type { ProjectState } from '../projectStore';

/** A list that can't be read leaves the old one in place. */
export async function refreshProjectLibrary(project: StoreApi<ProjectState>): Promise<void> {
  try {
    const listing = await findBridge().listProjectFiles?.();
    if (!listing?.success) return;
    const { entries, isOutOfReach = false } = listing;
    project.setState({ projectLibraryEntries: entries, areProjectsOutOfReach: isOutOfReach });
  } catch {
    // The list is kept, and the next refresh may succeed.
  }
}
