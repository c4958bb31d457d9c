import { useCallback, useEffect, useRef, useState } from 'react';
import { getBridge } from '../../../bridge/page';
import type { CloudError, StudioProject } from '../../../bridge/records/cloud';

interface StudioVideos {
  /** Null until they are known. */
  videos: readonly StudioProject[] | null;
  /** Why the latest reading failed; the list before it stays. */
  error: CloudError | null;
  reload(): void;
}

/** The videos on the website, read again whenever the user comes back. */
export function useStudioVideos(): StudioVideos {
  const [videos, setVideos] = useState<readonly StudioProject[] | null>(null);
  const [error, setError] = useState<CloudError | null>(null);
  const isLoading = useRef(false);
  const reload = useCallback(async () => {
    if (isLoading.current) return;
    isLoading.current = true;
    const reply = await getBridge()
      .quillary.listStudioProjects()
      .finally(() => {
        isLoading.current = false;
      });
    if (reply.ok) setVideos(reply.value);
    setError(reply.ok ? null : reply.error);
  }, []);
  useEffect(() => {
    void reload();
    window.addEventListener('focus', reload);
    return () => window.removeEventListener('focus', reload);
  }, [reload]);
  return { videos, error, reload: () => void reload() };
}
