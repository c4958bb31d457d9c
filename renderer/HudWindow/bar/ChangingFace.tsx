import { type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { classNames } from '../../ui/classNames';

interface ChangingFaceProps {
  /** Which controls the children are. */
  face: string;
  /** Whether the bar grows and shrinks gently with them. */
  animatesWidth: boolean;
  children: ReactNode;
}

/** Holds an element's width while its only child gets another one, and then lets it follow. */
function useGentleWidth(isOn: boolean) {
  const frameRef = useRef<HTMLDivElement>(null);
  const lastWidth = useRef(0);
  useLayoutEffect(() => {
    const frame = frameRef.current!;
    const { offsetWidth: width } = frame.firstElementChild as HTMLElement;
    const previous = lastWidth.current;
    if (width === previous) return;
    lastWidth.current = width;
    if (!isOn || previous === 0) {
      frame.style.width = '';
      return;
    }
    frame.style.width ||= `${previous}px`;
    // Reading the size makes the browser apply the old width first, so that the change is animated.
    frame.getBoundingClientRect();
    frame.style.width = `${width}px`;
  });
  return frameRef;
}

/** The old controls leave before the new ones come; the first ones are just there. */
export function ChangingFace({ face, animatesWidth, children }: ChangingFaceProps) {
  const [shown, setShown] = useState({ face, isFirst: true });
  const isLeaving = shown.face !== face;
  const oldControls = useRef(children);
  useLayoutEffect(() => {
    if (!isLeaving) oldControls.current = children;
  });
  const frameRef = useGentleWidth(animatesWidth);
  const clickedFace = useRef(face);
  /** A double click on one control must not press what takes its place meanwhile. */
  const ignoreRestOfDoubleClick = (event: MouseEvent) => {
    if (event.detail < 2) clickedFace.current = shown.face;
    else if (clickedFace.current !== shown.face) event.stopPropagation();
  };
  return (
    <div
      ref={frameRef}
      onTransitionEnd={({ target, currentTarget }) => {
        if (target === currentTarget) currentTarget.style.width = '';
      }}
      className="flex min-w-0 justify-end overflow-clip transition-[width] duration-180 [overflow-clip-margin:12px]"
    >
      <div
        key={shown.face}
        onClickCapture={ignoreRestOfDoubleClick}
        onAnimationEnd={({ target, currentTarget }) => {
          if (isLeaving && target === currentTarget) setShown({ face, isFirst: false });
        }}
        className={classNames(
          'relative flex min-h-[46px] items-center gap-2',
          // Its own width has to be known to be animated.
          animatesWidth ? 'shrink-0' : 'min-w-0',
          isLeaving && 'pointer-events-none animate-face-out',
          !isLeaving && !shown.isFirst && 'animate-face-in',
        )}
      >
        {isLeaving ? oldControls.current : children}
      </div>
    </div>
  );
}
