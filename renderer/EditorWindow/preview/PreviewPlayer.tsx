/*
 * Puts the layers of the live picture together and gives the parent a handle to control it. The
 * props go through `usePreview`, which returns the cells, the view store and the refs that
 * everything here shares. The layers take the view store and follow it by themselves, while this
 * component reads just enough of it to decide what is mounted. The layers over the picture wait
 * for a layout, a ready video, its size and the font. Commands from the parent reach the
 * controller and the media element through the refs, so they cause no render of their own.
 */
import { useImperativeHandle, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { computeAspectTargetSize, computeExportSize } from '../../export/exportSize';
import { say } from '../../locales/say';
import type { ZoomRegion } from '../../project/types';
import { AnnotationLayer } from './annotations/AnnotationLayer';
import { CaptionLayer, type CaptionLayerControls } from './CaptionLayer';
import { FrameShadow } from './FrameShadow';
import { PreviewBackground } from './PreviewBackground';
import { PreviewFrame } from './PreviewFrame';
import type { PreviewPlayerProps } from './PreviewPlayerProps';
import { findSeenArea, type PreviewView } from './previewView';
import { usePreview } from './usePreview';
import { useVideoFont } from './useVideoFont';
import { WebcamLayer } from './WebcamLayer';
import { ZoomFocusEditor } from './ZoomFocusEditor';

/** The selected zoom, when its focus is the user's to set. */
function findManualZoom({ zoomRegions, selectedZoomId }: PreviewPlayerProps): ZoomRegion | null {
  // The regions come in groups, so they are flattened before the search. When no zoom is selected,
  // or its mode isn't "manual", the result is null and no focus editor is mounted.
  const region = zoomRegions.flat().find(({ id }) => id === selectedZoomId);
  return region?.mode === 'manual' ? region : null;
}

/**
 * The live preview: the edit as an export will write it, played and changed at the same time. It is as
 * large as its parent allows.
 */
export function PreviewPlayer(props: PreviewPlayerProps) {
  const { look } = props;
  const manualZoom = findManualZoom(props);
  // `isChoosingFocus` is left out of the props' type and derived here from the selection, so the
  // painting and the focus editor below go by the same zoom.
  const { cells, view, hostRef, videoRef, controllerRef } = usePreview(props, {
    look,
    film: props.film,
    zoomRegions: props.zoomRegions,
    cursorTelemetry: props.cursorTelemetry,
    showCursor: props.showCursor,
    isChoosingFocus: manualZoom !== null,
  });
  const hasFont = useVideoFont();
  // State and not a ref: the element exists only after the first commit of the layers, and setting
  // it causes the render that hands it to `AnnotationLayer`. Until then the layer gets null.
  const [gripLayer, setGripLayer] = useState<HTMLElement | null>(null);
  const captionsRef = useRef<CaptionLayerControls>(null);
  // `selectPhase` builds a new object at each call. Without the shallow comparison it would count
  // as changed at every update of the store, also when only the camera or the time has moved.
  const { layout, isVideoReady, isPlaying, videoSize } = useStore(view, useShallow(selectPhase));

  // Used by the handle and by the caption layer. The permission is withdrawn first, so that
  // whoever reads the cell once the element has paused finds it false already.
  const pause = () => {
    cells.allowPlaybackRef.current = false;
    videoRef.current?.pause();
  };
  // There is no dependency list, so the handle is made again after each render and its functions
  // see the current props.
  useImperativeHandle(props.ref, () => ({
    // Read at each access, so that a caller gets the element that is in the ref at that moment and
    // not the one from when the handle was made.
    get video() {
      return videoRef.current;
    },
    containerRef: hostRef,
    // Computed from the view's state at the time of reading; a caller that keeps the result
    // doesn't see later moves of the camera.
    get seenArea() {
      return findSeenArea(view.getState());
    },
    seek(place) {
      if (controllerRef.current) {
        controllerRef.current.seek(place);
        return;
      }
      // Before the recording is loaded there is nothing to seek; it will open at the editor's
      // position.
      const seconds = place.sourceMs / 1000;
      // The editor is told the position at once, as no controller is there to do it. A place at
      // 2500 ms is reported as 2.5 seconds, and the element, if it is mounted, is set to the same
      // number.
      props.onTimeUpdate(seconds, place.stretch);
      if (videoRef.current) videoRef.current.currentTime = seconds;
    },
    async play() {
      // The permission has to be there before the element starts. If the start is refused, it is
      // taken back, and the error is thrown on so that the caller learns of it.
      cells.allowPlaybackRef.current = true;
      controllerRef.current?.rewind();
      try {
        await videoRef.current?.play();
      } catch (error) {
        cells.allowPlaybackRef.current = false;
        throw error;
      }
    },
    pause,
    cancelCaptionEdit: () => captionsRef.current?.cancelEdit(),
    // Without a controller this resolves at once and nothing is drawn.
    async refreshFrame() {
      await controllerRef.current?.refreshFrame();
    },
  }));

  return (
    <PreviewFrame aspectRatio={props.aspectRatio} cropRegion={look.cropRegion} view={view}>
      <PreviewBackground
        look={look}
        cells={cells}
        view={view}
        onError={() => props.onWarning(say('editor.messages.backgroundLoadFailed'))}
      />
      {layout && isVideoReady && <FrameShadow look={look} layout={layout} view={view} />}
      <div ref={hostRef} className="absolute inset-0 overflow-hidden">
        <div className="absolute inset-0 origin-top-left">
          {/* Never "display: none": an element that isn't painted reports no frames. */}
          <div className="absolute top-0 left-0 size-px">
            {/* biome-ignore lint/a11y/useMediaCaption: the edit's captions are drawn over the picture */}
            <video
              ref={videoRef}
              src={props.videoPath || undefined}
              crossOrigin="anonymous"
              preload="auto"
              playsInline
              aria-hidden
              className="pointer-events-none absolute size-px opacity-0"
            />
          </div>
        </div>
      </div>
      {layout && isVideoReady && videoSize && hasFont && (
        <div className="pointer-events-none absolute inset-0 overflow-hidden">
          {manualZoom && !isPlaying && (
            <ZoomFocusEditor
              region={manualZoom}
              mask={layout.maskRect}
              onSelectZoom={props.onSelectZoom}
              onZoomFocusChange={props.onZoomFocusChange}
            />
          )}
          {look.webcam.enabled && props.webcamVideoPath && (
            <WebcamLayer
              key={props.webcamVideoPath}
              webcam={look.webcam}
              source={props.webcamVideoPath}
              surface={layout.stageSize}
              cells={cells}
              view={view}
              onError={() => props.onWarning(say('editor.messages.webcamLoadFailed'))}
            />
          )}
          <AnnotationLayer
            annotations={props.annotationRegions}
            selectedId={props.selectedAnnotationId}
            layout={layout}
            borderRadius={look.borderRadius}
            view={view}
            gripLayer={gripLayer}
            onSelect={props.onSelectAnnotation}
            onEdit={props.onEditAnnotation}
            onSelectedGone={props.onSelectedAnnotationGone}
            onPositionChange={props.onAnnotationPositionChange}
            onSizeChange={props.onAnnotationSizeChange}
          />
          <CaptionLayer
            ref={captionsRef}
            cues={props.autoCaptions}
            settings={props.autoCaptionSettings}
            film={props.film}
            surface={layout.stageSize}
            exportSize={computeExportSize(
              computeAspectTargetSize(
                videoSize.width,
                videoSize.height,
                props.aspectRatio,
                look.cropRegion,
              ),
              props.exportSettings,
            )}
            view={view}
            onPause={pause}
            onTyped={props.onCaptionTyped}
            onEdit={props.onEditAutoCaption}
          />
          <div ref={setGripLayer} />
        </div>
      )}
    </PreviewFrame>
  );
}

/**
 * A field added here makes the whole player render whenever that field changes, so values that
 * move with every frame don't belong in it.
 */
function selectPhase({ layout, isVideoReady, isPlaying, videoSize }: PreviewView) {
  return { layout, isVideoReady, isPlaying, videoSize };
}
