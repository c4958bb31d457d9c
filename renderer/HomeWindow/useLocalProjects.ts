import { useEffect, useState } from 'react';
import { findBridge } from '../../bridge/page';
import type { ProjectLibrary } from '../../bridge/records/projects';

const MAX_PROJECTS = 8;

/** The newest projects of this computer, read again whenever the user comes back; null until then. */
export function useLocalProjects(): ProjectLibrary | null {
  const [projects, setProjects] = useState<ProjectLibrary | null>(null);
  useEffect(() => {
    let newest = 0;
    const load = async () => {
      const request = ++newest;
      const listing = await findBridge()
        .listProjectFiles?.()
        .catch(() => null);
      // A later request has been sent meanwhile, and its answer is newer.
      if (request !== newest) return;
      setProjects((known) =>
        listing?.success
          ? { ...listing, entries: listing.entries.slice(0, MAX_PROJECTS) }
          : (known ?? { entries: [] }),
      );
    };
    const reload = () => void load();
    reload();
    window.addEventListener('focus', reload);
    return () => {
      newest = -1;
      window.removeEventListener('focus', reload);
    };
  }, []);
  return projects;
}
