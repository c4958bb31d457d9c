/*
 * Moves its children with the preview camera by writing a CSS transform straight to one wrapper
 * element from a store subscription, so a camera change renders nothing in React.
 */
import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { PreviewViewStore } from './previewView';

/** Moves what it holds with the camera, without drawing it anew. */
export function CameraFollower({
  view,
  children,
}: {
  view: PreviewViewStore;
  children: ReactNode;
}) {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const follow = () => {
      const { x, y, scale } = view.getState().camera;
      // Scaling comes first, then the shift: with x 10 and scale 2, a child point at 5 lands at
      // 20.
      if (ref.current) ref.current.style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
    };
    // The subscription reports later changes only, so the present camera is applied here, before
    // the first paint.
    follow();
    return view.subscribe(({ camera }, previous) => {
      if (camera !== previous.camera) follow();
    });
  }, [view]);
  return (
    <div
      ref={ref}
      className="pointer-events-none absolute inset-0 origin-top-left will-change-transform"
    >
      {children}
    </div>
  );
}
