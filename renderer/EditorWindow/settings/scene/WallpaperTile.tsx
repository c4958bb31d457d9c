/*
 * Draws the square tiles from which a background is chosen. `Tile` is the bare choice, filled by a
 * CSS background or by its children, and `WallpaperTile` puts a video or a thumbnail into it. A
 * wallpaper's path is both the value of the choice and what the picture components resolve to a
 * URL.
 */
import { XIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { isVideoWallpaper } from '../../../project/wallpapers';
import { resolveMediaUrl } from '../../../scene/media/mediaUrls';
import { useResolvedUrl } from '../../../scene/media/useResolvedUrl';
import { getWallpaperThumbnail } from '../../../scene/media/wallpaperThumbnails';
import { Choice, chosenRing } from '../../../ui/ChoiceGroup';

interface TileProps {
  label: string;
  value: string;
  /** The tile's background, for colours and gradients. */
  fill?: string;
  children?: ReactNode;
}

/** One of a `ChoiceGroup`. */
export function Tile({ label, value, fill, children }: TileProps) {
  return (
    <Choice
      value={value}
      title={label}
      name={label}
      className={`block aspect-square w-full overflow-hidden rounded-control shadow-[inset_0_0_0_1px_var(--line-strong)] transition-transform active:scale-95 ${chosenRing}`}
      style={{ background: fill }}
    >
      {children}
    </Choice>
  );
}

/** Plays while the pointer is on it. */
function VideoPicture({ wallpaper }: { wallpaper: string }) {
  const src = useResolvedUrl(wallpaper, resolveMediaUrl);
  // Leaving the tile quickly can pause the video before it has started, which rejects the promise
  // from `play()`. The empty `catch` keeps that from surfacing as an unhandled rejection.
  return (
    <video
      src={src}
      muted
      playsInline
      preload="metadata"
      onPointerEnter={({ currentTarget }) => void currentTarget.play().catch(() => {})}
      onPointerLeave={({ currentTarget }) => {
        currentTarget.pause();
        // Pausing alone would leave the tile on whatever frame the pointer left it at.
        currentTarget.currentTime = 0;
      }}
      className="size-full object-cover"
    />
  );
}

function ImagePicture({ wallpaper }: { wallpaper: string }) {
  const src = useResolvedUrl(wallpaper, getWallpaperThumbnail);
  // Without a URL there is no image element at all, so the fade starts when the thumbnail arrives.
  // The `alt` is empty because the tile already carries the label as its name.
  return src && <img src={src} alt="" className="size-full animate-fade-in object-cover" />;
}

/**
 * Leaves out `fill` and `children` because the tile is filled with the wallpaper's own picture.
 */
interface WallpaperTileProps extends Omit<TileProps, 'fill' | 'children'> {
  removeLabel?: string;
  onRemove?(): void;
}

/**
 * The remove button exists only with `onRemove`. It is a sibling of the tile, not a child, so a
 * click on it doesn't bubble into the choice. It is merely transparent until hovered, so it can
 * still take keyboard focus, which makes it visible.
 */
export function WallpaperTile({ removeLabel, onRemove, ...tile }: WallpaperTileProps) {
  const wallpaper = tile.value;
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
