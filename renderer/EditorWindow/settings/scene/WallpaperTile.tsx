import { XIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { isVideoWallpaper } from '../../../project/wallpapers';
import { resolveMediaUrl } from '../../../scene/media/mediaUrls';
import { useResolvedUrl } from '../../../scene/media/useResolvedUrl';
import { getWallpaperThumbnail } from '../../../scene/media/wallpaperThumbnails';
import { classNames } from '../../../ui/classNames';

export interface TileProps {
  label: string;
  isChosen: boolean;
  onChoose(): void;
  /** Its background, for colours and gradients. */
  fill?: string;
  children?: ReactNode;
}

const frame =
  'block aspect-square w-full overflow-hidden rounded-[7px] shadow-[inset_0_0_0_1px_var(--line-strong)] outline-offset-2 transition-transform active:scale-95';

export function Tile({ label, isChosen, onChoose, fill, children }: TileProps) {
  return (
    <button
      type="button"
      title={label}
      aria-label={label}
      aria-pressed={isChosen}
      onClick={onChoose}
      className={classNames(frame, isChosen && 'outline-2 outline-accent')}
      style={{ background: fill }}
    >
      {children}
    </button>
  );
}

/** Plays while the pointer is on it. */
function VideoPicture({ wallpaper }: { wallpaper: string }) {
  const src = useResolvedUrl(wallpaper, resolveMediaUrl);
  return (
    <video
      src={src}
      muted
      playsInline
      preload="metadata"
      onPointerEnter={({ currentTarget }) => void currentTarget.play().catch(() => {})}
      onPointerLeave={({ currentTarget }) => {
        currentTarget.pause();
        currentTarget.currentTime = 0;
      }}
      className="size-full object-cover"
    />
  );
}

function ImagePicture({ wallpaper }: { wallpaper: string }) {
  const src = useResolvedUrl(wallpaper, getWallpaperThumbnail);
  return src && <img src={src} alt="" className="size-full animate-fade-in object-cover" />;
}

export interface WallpaperTileProps extends Omit<TileProps, 'fill' | 'children'> {
  wallpaper: string;
  removeLabel?: string;
  onRemove?(): void;
}

export function WallpaperTile({ wallpaper, removeLabel, onRemove, ...tile }: WallpaperTileProps) {
  return (
    <div className="group relative">
      <Tile {...tile}>
        {isVideoWallpaper(wallpaper) ? (
          <VideoPicture wallpaper={wallpaper} />
        ) : (
          <ImagePicture wallpaper={wallpaper} />
        )}
      </Tile>
      {onRemove && (
        <button
          type="button"
          aria-label={removeLabel}
          onClick={onRemove}
          className="absolute -top-1.5 -right-1.5 grid size-4 place-items-center rounded-full bg-raised text-muted opacity-0 shadow-popover transition-opacity group-hover:opacity-100 hover:text-ink focus-visible:opacity-100"
        >
          <XIcon size={9} weight="bold" />
        </button>
      )}
    </div>
  );
}
