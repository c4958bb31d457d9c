import { WarningIcon } from '@phosphor-icons/react';
import { type ReactNode, useEffect, useState } from 'react';
import type { ProjectLibraryEntry } from '../../bridge/records/projects';
import { useI18n } from '../locales/i18n';
import { resolvePlayableMediaUrl } from '../project/resolvePlayableMediaUrl';
import { classNames } from '../ui/classNames';

interface ProjectThumbnailProps {
  entry: ProjectLibraryEntry;
  /** Shown where there is no picture. */
  children: ReactNode;
}

function Picture({ entry: { thumbnailPath, updatedAt }, children }: ProjectThumbnailProps) {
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

/** The picture of a project, in all of the room that it is given, and whether its recording is gone. */
export function ProjectThumbnail(props: ProjectThumbnailProps) {
  const { t } = useI18n();
  const { isVideoMissing } = props.entry;
  return (
    <>
      <span
        className={classNames(
          'grid size-full place-items-center',
          isVideoMissing && 'opacity-35 grayscale',
        )}
      >
        <Picture {...props} />
      </span>
      {isVideoMissing && (
        <span className="absolute inset-x-2 bottom-2 flex w-fit items-center gap-1 rounded-tag bg-raised px-1.5 py-0.5 text-xs font-medium text-warning shadow-button">
          <WarningIcon size={12} weight="fill" className="shrink-0" />
          {t('home.projects.missingVideo')}
        </span>
      )}
    </>
  );
}
