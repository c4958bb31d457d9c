import { MegaphoneIcon } from '@phosphor-icons/react';
import { useState } from 'react';
import { resolveWebMediaUrl } from '../../scene/media/mediaUrls';
import { useResolvedUrl } from '../../scene/media/useResolvedUrl';
import { classNames } from '../../ui/classNames';
import type { AnnouncementMediaSource } from './announcement';

interface MediaProps {
  media: AnnouncementMediaSource;
  /** The picture fills the dialog. */
  isCover: boolean;
  onError(): void;
}

function Media({ media, isCover, onError }: MediaProps) {
  const { type, url, alt = '', posterUrl = '' } = media;
  const src = useResolvedUrl(url, resolveWebMediaUrl);
  const poster = useResolvedUrl(posterUrl, resolveWebMediaUrl);
  // The picture shrinks before the text has to be scrolled.
  const size = isCover ? 'size-full object-cover' : 'max-h-72 min-h-24 w-full shrink-999';
  return type === 'video' ? (
    // biome-ignore lint/a11y/useMediaCaption: what is said in it stands in the announcement
    <video
      src={src}
      poster={poster}
      controls
      playsInline
      preload="metadata"
      onError={onError}
      className={classNames(size, !isCover && 'object-contain')}
    />
  ) : (
    <img
      src={src}
      alt={alt}
      onError={onError}
      className={classNames(size, !isCover && 'object-cover')}
    />
  );
}

/** The picture or film of an announcement; a quiet drawing where there is none. */
export function AnnouncementMedia({
  media,
  isCover = false,
}: {
  media: AnnouncementMediaSource | undefined;
  isCover?: boolean;
}) {
  const [brokenUrl, setBrokenUrl] = useState<string>();
  if (media && media.url !== brokenUrl) {
    const fail = () => setBrokenUrl(media.url);
    return <Media key={media.url} media={media} isCover={isCover} onError={fail} />;
  }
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
