/*
 * Supplies the wallpapers to choose from: the catalogue, which is loaded when the hook mounts, and
 * the user's own, which are kept in the preferences. A project's local wallpaper that is in
 * neither list is added to the user's own.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import {
  BUNDLED_WALLPAPERS,
  listAvailableWallpapers,
  type WallpaperEntry,
} from '../../../project/wallpapers';
import { resolveLocalMediaPath } from '../../../scene/media/mediaReferences';
import { useAppearanceState, useEditorStores } from '../../document/EditorStoresProvider';
import { useCustomWallpapers } from '../storedPreferences';
import { isSameWallpaper } from './wallpaperKind';

export interface Wallpapers {
  /** The wallpapers that ship with the program. */
  catalogue: readonly WallpaperEntry[];
  /** The paths of the user's own. */
  custom: readonly string[];
  addCustom(wallpaper: string, place: 'first' | 'last'): void;
  removeCustom(wallpaper: string): void;
}

/** Whether a project's wallpaper is missing in all lists. */
function isOwnWallpaper(wallpaper: string, catalogue: readonly WallpaperEntry[]): boolean {
  return (
    resolveLocalMediaPath(wallpaper) !== null &&
    !catalogue.some(({ publicPath }) => isSameWallpaper(publicPath, wallpaper))
  );
}

export function useWallpapers(): Wallpapers {
  const { setWallpaper } = useEditorStores().appearance.getState();
  const wallpaper = useAppearanceState((state) => state.wallpaper);
  // The bundled list gives the panel something to show until the full one has loaded.
  const [catalogue, setCatalogue] = useState(BUNDLED_WALLPAPERS);
  const [custom, setCustom] = useCustomWallpapers();

  useEffect(() => {
    // Cleared on unmount, so a list that arrives late is dropped.
    let isCurrent = true;
    void listAvailableWallpapers().then((available) => isCurrent && setCatalogue(available));
    return () => {
      isCurrent = false;
    };
  }, []);

  const addCustom: Wallpapers['addCustom'] = (added, place) => {
    // Taking the path out first means that adding it again moves it instead of duplicating it: `b`
    // added first to `[a, b]` gives `[b, a]`.
    const others = custom.filter((other) => other !== added);
    setCustom(place === 'first' ? [added, ...others] : [...others, added]);
  };

  // An effect event sees the latest lists without being a dependency, so adoption is tried when
  // the wallpaper changes and not whenever a list does.
  const adopt = useEffectEvent((current: string) => {
    if (isOwnWallpaper(current, catalogue) && !custom.includes(current)) {
      addCustom(current, 'first');
    }
  });
  useEffect(() => adopt(wallpaper), [wallpaper]);

  return {
    catalogue,
    custom,
    addCustom,
    removeCustom(removed) {
      setCustom(custom.filter((other) => other !== removed));
      // If the removed wallpaper is in use, the project moves to the first of the catalogue, so
      // that it doesn't keep using one that has left the list.
      if (removed === wallpaper) setWallpaper(catalogue[0]?.publicPath ?? '');
    },
  };
}
