/*
 * Decides where the webcam picture appears and whether the camera has to run for it. The floating
 * preview and the popover preview share one stream from useCameraStream, which is wanted as long
 * as either is shown. Dragging comes from useElementDrag, whose start ref is passed on so that
 * others can tell when the preview is pressed.
 */
import { useEffect, useRef, useState } from 'react';
import { findBridge } from '../../../bridge/page';
import { useElementDrag } from './elementDrag';
import { useCameraStream } from './useCameraStream';

interface WebcamPreviewOptions {
  webcamEnabled: boolean;
  webcamDeviceId: string | undefined;
  /** The webcam is on and nothing is being recorded. */
  showWebcamControls: boolean;
  webcamPopoverOpen: boolean;
  hudOverlayMousePassthroughSupported: boolean | undefined;
  suspended: boolean;
}

/** The floating webcam picture, which the user can hide and move, and the camera behind it. */
export function useWebcamPreview(options: WebcamPreviewOptions) {
  const { webcamEnabled, webcamDeviceId, suspended } = options;
  const [showFloatingWebcamPreview, setShowFloatingWebcamPreview] = useState(true);
  const recordingWebcamPreviewContainerRef = useRef<HTMLDivElement>(null);
  const { style, setOffset, forget, startRef, handlers } = useElementDrag({
    boxRef: recordingWebcamPreviewContainerRef,
    movedRef: recordingWebcamPreviewContainerRef,
    thresholdPx: 6,
    onPress: () => findBridge().hudOverlaySetIgnoreMouse?.(false),
    onRelease(wasDragged) {
      // A press that moved less than 6 pixels counts as a click with the pointer still on the
      // preview, so the window goes on taking the mouse.
      if (wasDragged) findBridge().hudOverlaySetIgnoreMouse?.(true);
    },
  });

  const isActive = webcamEnabled && !suspended;
  // While support for letting the mouse through is still undefined, the floating preview stays
  // hidden.
  const showRecordingWebcamPreview =
    isActive && showFloatingWebcamPreview && options.hudOverlayMousePassthroughSupported === true;
  const showPopoverPreview = options.webcamPopoverOpen && options.showWebcamControls;
  const videoSetters = useCameraStream(
    isActive && (showRecordingWebcamPreview || showPopoverPreview),
    webcamDeviceId,
  );

  // When the preview is switched off, its next place is the first one again.
  useEffect(() => {
    // Depends on webcamEnabled alone, so a suspension keeps the place and the user's choice to
    // hide the preview.
    if (webcamEnabled) return;
    // Cancels a pending frame first, which could otherwise write the old drag position after the
    // reset.
    forget();
    setOffset({ x: 0, y: 0 });
    setShowFloatingWebcamPreview(true);
  }, [webcamEnabled, forget, setOffset]);

  return {
    showFloatingWebcamPreview,
    setShowFloatingWebcamPreview,
    showRecordingWebcamPreview,
    recordingWebcamPreviewContainerRef,
    webcamPreviewTransform: style,
    webcamPreviewDragStartRef: startRef,
    webcamPreviewHandlers: handlers,
    ...videoSetters,
  };
}
