/*
 * Measures window, anchor and panel, lets placeProjectBrowser work out the place and keeps the
 * result in state for the panel's style. It measures again on each resize of the window or the
 * panel and on scrolling.
 */
import { type RefObject, useLayoutEffect, useState } from 'react';
import { pageZoom } from '../ui/pageZoom';
import { type PanelDirection, type PanelPlace, placeProjectBrowser } from './placeProjectBrowser';

/** Keeps a panel at its anchor while window, page and panel change. */
export function usePanelPlace(
  panelRef: RefObject<HTMLElement | null>,
  anchorRef: { readonly current: HTMLElement | null } | undefined,
  direction?: PanelDirection,
): PanelPlace {
  // Replaced by the layout effect before the browser paints, so this place isn't seen.
  const [place, setPlace] = useState<PanelPlace>({ top: 72, left: 16, maxHeight: 400 });
  useLayoutEffect(() => {
    // The ref must be attached to a drawn element by now; the hook has no case for a missing
    // panel.
    const panel = panelRef.current!;
    const update = () => {
      // Window and anchor sizes are divided by the zoom: at 1.25, a window 1600 wide counts as
      // 1280.
      const zoom = pageZoom();
      const anchor = anchorRef?.current?.getBoundingClientRect();
      setPlace(
        placeProjectBrowser({
          view: { width: window.innerWidth / zoom, height: window.innerHeight / zoom },
          anchor: anchor
            ? { top: anchor.top / zoom, bottom: anchor.bottom / zoom, right: anchor.right / zoom }
            : null,
          panelHeight: panel.offsetHeight,
          direction,
        }),
      );
    };
    update();
    const observer = new ResizeObserver(update);
    observer.observe(panel);
    window.addEventListener('resize', update);
    // Scroll events of inner elements don't bubble, so only a capturing listener hears them here.
    window.addEventListener('scroll', update, true);
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', update);
      window.removeEventListener('scroll', update, true);
    };
  }, [panelRef, anchorRef, direction]);
  return place;
}
