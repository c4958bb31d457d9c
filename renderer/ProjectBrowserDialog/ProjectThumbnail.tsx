import { type ReactNode, useEffect, useState } from 'react';
import type { ProjectLibraryEntry } from '../../bridge/records/projects';
import { resolvePlayableMediaUrl } from '../project/resolvePlayableMediaUrl';

/** The picture of a project, in all of the room that it is given. */
export function ProjectThumbnail({
  entry: { thumbnailPath, updatedAt },
  children,
}: {
  entry: Pick<ProjectLibraryEntry, 'thumbnailPath' | 'updatedAt'>;
  /** Shown where there is none. */
  children: ReactNode;
}) {
  const [url, setUrl] = useState<string | null>();
  useEffect(() => {
    if (!thumbnailPath) {
      setUrl(null);
      return;
    }
    let isCurrent = true;
    void resolvePlayableMediaUrl(thumbnailPath).then((resolved) => {
      // A page keeps a picture as long as its address stays the same.
      const address = new URL(resolved);
      address.searchParams.set('at', `${updatedAt}`);
      if (isCurrent) setUrl(address.href);
    });
    return () => {
      isCurrent = false;
    };
  }, [thumbnailPath, updatedAt]);
  if (url === null) return children;
  return (
    url && (
      <img
        src={url}
        alt=""
        loading="lazy"
        className="size-full object-cover"
        onError={() => setUrl(null)}
      />
    )
  );
}
