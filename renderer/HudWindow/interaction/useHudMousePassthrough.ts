import { type MouseEvent, type RefObject, useCallback, useEffect, useRef } from 'react';
import { findBridge } from '../../../bridge/page';
import type { LaunchPopoverId } from '../popovers/launchPopoverCoordinator';

/** What belongs to the launch bar; everywhere else the page lets the mouse through. */
const hudParts =
  '.pointer-events-auto, [data-hud-interactive], [data-radix-popper-content-wrapper]';
const popoverCloseDelayMs = 150;

const takeMouse = () => findBridge().hudOverlaySetIgnoreMouse?.(false);
const letMouseThrough = () => findBridge().hudOverlaySetIgnoreMouse?.(true);

interface Occupations {
  openId: LaunchPopoverId | null;
  isHudDraggingRef: RefObject<boolean>;
  /** Something other than null while the webcam preview is pressed or dragged. */
  webcamPreviewDragStartRef: RefObject<object | null>;
}

/**
 * The window lets clicks through to what lies below, unless the pointer is over the launch bar or
 * the user is busy with it.
 */
export function useHudMousePassthrough(occupations: Occupations) {
  const { openId, isHudDraggingRef, webcamPreviewDragStartRef } = occupations;
  const isPointerInside = useRef(false);
  const pendingCheck = useRef<ReturnType<typeof setTimeout>>(undefined);
  const openIdRef = useRef(openId);
  openIdRef.current = openId;

  const enter = useCallback(() => {
    isPointerInside.current = true;
    clearTimeout(pendingCheck.current);
    takeMouse();
  }, []);

  /** Decides after the current event, when the pointer may have entered something else. */
  const leave = useCallback(() => {
    isPointerInside.current = false;
    clearTimeout(pendingCheck.current);
    pendingCheck.current = setTimeout(() => {
      const isBusy =
        openIdRef.current || isHudDraggingRef.current || webcamPreviewDragStartRef.current;
      if (!isBusy && !isPointerInside.current) letMouseThrough();
    }, 0);
  }, [isHudDraggingRef, webcamPreviewDragStartRef]);

  const wasOpen = useRef(false);
  useEffect(() => {
    if (openId) {
      wasOpen.current = true;
      clearTimeout(pendingCheck.current);
      takeMouse();
      return;
    }
    if (!wasOpen.current) return;
    wasOpen.current = false;
    setTimeout(() => {
      if (!isPointerInside.current && !openIdRef.current) letMouseThrough();
    }, popoverCloseDelayMs);
  }, [openId]);

  useEffect(() => {
    const onMouseOver = ({ target }: globalThis.MouseEvent) => {
      if (target instanceof Element && target.closest(hudParts)) enter();
      else leave();
    };
    const onMouseOut = ({ relatedTarget }: globalThis.MouseEvent) => {
      if (!relatedTarget) leave();
    };
    window.addEventListener('mouseover', onMouseOver);
    window.addEventListener('mouseout', onMouseOut);
    return () => {
      window.removeEventListener('mouseover', onMouseOver);
      window.removeEventListener('mouseout', onMouseOut);
      clearTimeout(pendingCheck.current);
    };
  }, [enter, leave]);

  return {
    handleHudMouseEnter: enter,
    handleHudMouseLeave: useCallback(
      ({ currentTarget, relatedTarget }: MouseEvent) => {
        if (relatedTarget instanceof Node && currentTarget.contains(relatedTarget)) return;
        leave();
      },
      [leave],
    ),
    /** Before something of the launch bar opens without a click on it. */
    beginInteractiveHudAction: enter,
  };
}
