import { MegaphoneIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { classNames } from '../../ui/classNames';
import type { AnnouncementMediaSource } from './announcement';

/** The picture or film of an announcement; a quiet drawing where there is none. */
export function AnnouncementMedia({
  media,
  isCover = false,
}: {
  media: AnnouncementMediaSource | undefined;
  /** It fills the dialog. */
  isCover?: boolean;
}) {
  const [brokenUrl, setBrokenUrl] = useState<string>();
  if (!media || media.url === brokenUrl) {
    return (
      <div
        aria-hidden
        className={classNames(
          'grid w-full place-items-center bg-linear-to-br from-accent-soft to-accent/40 text-accent-text',
          isCover ? 'h-full' : 'h-32',
        )}
      >
        <MegaphoneIcon size={36} weight="duotone" />
      </div>
    );
  }
  const fail = () => setBrokenUrl(media.url);
  const size = isCover ? 'size-full object-cover' : 'max-h-72 w-full';
  return media.type === 'video' ? (
    // biome-ignore lint/a11y/useMediaCaption: what is said in it stands in the announcement
    <video
      key={media.url}
      src={media.url}
      poster={media.posterUrl}
      controls
      playsInline
      preload="metadata"
      onError={fail}
      className={classNames(size, !isCover && 'object-contain')}
    />
  ) : (
    <img
      src={media.url}
      alt={media.alt ?? ''}
      onError={fail}
      className={classNames(size, !isCover && 'object-cover')}
    />
  );
}
