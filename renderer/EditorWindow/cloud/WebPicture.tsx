/*
 * Renders an image whose `address` is first resolved to a loadable URL; callers can pass other
 * image attributes, but not `src`.
 */
import type { ComponentProps } from 'react';
import { resolveWebMediaUrl } from '../../scene/media/mediaUrls';
import { useResolvedUrl } from '../../scene/media/useResolvedUrl';

/** A picture that the service names. */
export function WebPicture({
  address,
  alt = '',
  ...rest
}: { address: string } & Omit<ComponentProps<'img'>, 'src'>) {
  return <img {...rest} alt={alt} src={useResolvedUrl(address, resolveWebMediaUrl)} />;
}
