/*
 * Shows the webcam's video in a bubble over the preview. The follower gets the video element, the
 * cells and the view store, and reports a picture's size, from which the bubble is laid out at a
 * camera scale of 1. Camera moves then change only the transform, straight from the store and
 * without a render. The bubble stays transparent until the first report, and whenever the webcam
 * has no picture at the current time.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { WebcamOverlaySettings } from '../../project/types';
import { hasWebcamPicture } from '../../project/webcamOverlay';
import { webcamShadowLayers } from '../../scene/frame/frameEffects';
import type { Size } from '../../scene/frame/frameLayout';
import { squircleSvgPath } from '../../scene/frame/squircle';
import { layoutWebcamBubble } from '../../scene/frame/webcamBubble';
import { createWebcamFollower } from './playback/webcamFollower';
import type { PreviewCells } from './previewCells';
import type { PreviewViewStore } from './previewView';
import { SquircleShadow } from './SquircleShadow';

interface WebcamLayerProps {
  webcam: WebcamOverlaySettings;
  /** A URL that the page can play. Mount the layer anew for another one. */
  source: string;
  /**
   * The size of the stage, in which the bubble finds its place.
   */
  surface: Size;
  cells: PreviewCells;
  view: PreviewViewStore;
  onError(): void;
}

/** The webcam's bubble: laid out once, then only moved and scaled with the camera. */
export function WebcamLayer({ webcam, source, surface, cells, view, onError }: WebcamLayerProps) {
  const bubbleRef = useRef<HTMLDivElement>(null);
  const videoRef = useRef<HTMLVideoElement>(null);
  const firstPictureRef = useRef<HTMLCanvasElement>(null);
  // Null until the follower reports a picture. When the layout yields no picture rectangle, the
  // video fills the whole bubble.
  const [webcamSize, setWebcamSize] = useState<Size | null>(null);
  // Never set back to false: a changed time offset makes a new follower, but the bubble stays
  // visible meanwhile.
  const [isInStep, setIsInStep] = useState(false);
  const { timeOffsetMs } = webcam;
  // The time changes all the while, but the selector's boolean doesn't, so the layer renders only
  // when the picture comes or goes.
  const hasPicture = useStore(view, ({ currentTimeMs }) => hasWebcamPicture(webcam, currentTimeMs));

  useEffect(() => {
    const video = videoRef.current;
    if (!video) return;
    // What this returns is handed to React as the cleanup, which runs before a follower with
    // another offset is made and when the layer goes.
    return createWebcamFollower({
      video,
      cells,
      view,
      timeOffsetMs,
      onPicture: (size) => {
        const canvas = firstPictureRef.current;
        if (canvas) {
          // Setting the width or height of a canvas clears it, so the size has to come before the
          // drawing.
          Object.assign(canvas, size);
          canvas.getContext('2d')?.drawImage(video, 0, 0);
        }
        setWebcamSize(size);
        setIsInStep(true);
      },
    });
  }, [cells, view, timeOffsetMs]);

  const resting = layoutWebcamBubble(webcam, surface, webcamSize, 1);
  // Without a dependency list this runs after each render, so `follow` measures against the
  // current `resting` and the old subscription is dropped. As a layout effect it sets the
  // transform before the browser paints.
  useLayoutEffect(() => {
    const follow = () => {
      const { scale } = view.getState().camera;
      const bubble = layoutWebcamBubble(webcam, surface, webcamSize, scale);
      // A bubble 200 wide at rest and 150 wide at the camera's scale gets a factor of 0.75. Its
      // box keeps the resting size, so shadow and clip path needn't be made again.
      const [scaleX, scaleY] = [bubble.width / resting.width, bubble.height / resting.height];
      if (bubbleRef.current) {
        bubbleRef.current.style.transform = `translate(${bubble.x}px, ${bubble.y}px) scale(${scaleX}, ${scaleY})`;
      }
    };
    follow();
    // The camera is compared by identity, so updates of other fields, such as the time, don't
    // touch the style.
    return view.subscribe(({ camera }, previous) => {
      if (camera !== previous.camera) follow();
    });
  });

  const { width, height, radius, picture } = resting;
  // The outline starts at 0, 0 because the transform already carries the bubble's position; adding
  // `resting.x` here would move it twice.
  const outline = { x: 0, y: 0, width, height, radius };
  return (
    <div
      ref={bubbleRef}
      className="pointer-events-none absolute top-0 left-0 origin-top-left will-change-transform"
      style={{ width, height, opacity: isInStep && hasPicture ? 1 : 0 }}
    >
      <SquircleShadow
        rect={outline}
        layers={webcamShadowLayers(Math.min(width, height), webcam.shadow)}
      />
      <div
        className="absolute inset-0 overflow-hidden"
        style={{ clipPath: `path("${squircleSvgPath(outline)}")` }}
      >
        <div className="size-full" style={{ transform: webcam.mirror ? 'scaleX(-1)' : undefined }}>
          <div
            className="absolute isolate"
            style={
              picture
                ? { left: picture.x, top: picture.y, width: picture.width, height: picture.height }
                : { left: 0, top: 0, width, height }
            }
          >
            {/* A busy browser shows a video's first picture late, and the shadow would lie there alone. */}
            <canvas ref={firstPictureRef} className="absolute inset-0 -z-2 size-full" />
            <video
              ref={videoRef}
              src={source}
              crossOrigin="anonymous"
              muted
              playsInline
              preload="auto"
              aria-hidden
              // HEVC may have sound that can be played, and no picture.
              onLoadedMetadata={({ currentTarget }) => currentTarget.videoWidth || onError()}
              onError={onError}
              className="absolute inset-0 size-full object-fill"
            />
          </div>
        </div>
      </div>
    </div>
  );
}
