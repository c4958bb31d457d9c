/*
 * Shows the dialog that crops the recording, with a live copy of the video under a frame that can
 * be dragged. The crop is read from the appearance store, drawn as percentages of the picture, and
 * written back through `setCropRegion` on each move. Pointer drags and arrow keys both go through
 * `dragCrop`, so the same limits hold for either. The store therefore changes while the dialog is
 * still open, and closing it only decides between the cancel and the close action of the UI store.
 */
import { useEffect, useRef } from 'react';
import { useI18n } from '../../locales/i18n';
import { Button } from '../../ui/Button';
import { classNames } from '../../ui/classNames';
import { Dialog } from '../../ui/Dialog';
import { moveByKeys } from '../../ui/moveByKeys';
import { useBoxDrag } from '../../ui/useBoxDrag';
import {
  useAppearanceState,
  useEditorStores,
  useEditorUiState,
} from '../document/EditorStoresProvider';
import { getCropInsets } from '../settings/scene/cropSides';
import { type CropEdge, dragCrop } from './dragCrop';

/** Where the crop is taken hold of; each is large enough for an unsteady hand. */
const grips: readonly { edges: readonly CropEdge[]; place: string; mark: string }[] = [
  { edges: [], place: 'inset-0 cursor-move', mark: 'hidden' },
  { edges: ['top'], place: 'inset-x-0 -top-3 h-6 cursor-ns-resize', mark: 'h-1 w-10' },
  { edges: ['bottom'], place: 'inset-x-0 -bottom-3 h-6 cursor-ns-resize', mark: 'h-1 w-10' },
  { edges: ['left'], place: 'inset-y-0 -left-3 w-6 cursor-ew-resize', mark: 'h-10 w-1' },
  { edges: ['right'], place: 'inset-y-0 -right-3 w-6 cursor-ew-resize', mark: 'h-10 w-1' },
  { edges: ['top', 'left'], place: '-top-3 -left-3 size-6 cursor-nwse-resize', mark: 'size-3' },
  { edges: ['top', 'right'], place: '-top-3 -right-3 size-6 cursor-nesw-resize', mark: 'size-3' },
  {
    edges: ['bottom', 'left'],
    place: '-bottom-3 -left-3 size-6 cursor-nesw-resize',
    mark: 'size-3',
  },
  {
    edges: ['bottom', 'right'],
    place: '-right-3 -bottom-3 size-6 cursor-nwse-resize',
    mark: 'size-3',
  },
];

/** In a low window the dialog's title and button leave less than a share of it. */
const largestHeight = 'min(0.62 * var(--window-height), var(--window-height) - 240px)';

/** Paints what the video shows, for as long as it is in view. */
function VideoMirror({ video }: { video: HTMLVideoElement | null }) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    // Without a video or a drawing context there is nothing to repeat, so no loop starts and there
    // is nothing to clean up.
    const context = canvasRef.current?.getContext('2d', { alpha: false });
    if (!video || !context) return;
    let request = 0;
    const paint = () => {
      const { canvas } = context;
      // Until the video has a frame for its current position, the canvas keeps what it showed
      // before. The loop goes on regardless, so the picture appears once the frame is there.
      if (video.readyState >= video.HAVE_CURRENT_DATA) {
        context.drawImage(video, 0, 0, canvas.width, canvas.height);
      }
      request = requestAnimationFrame(paint);
    };
    paint();
    // `request` holds the latest frame that was asked for, so cancelling that one ends the whole
    // loop.
    return () => cancelAnimationFrame(request);
  }, [video]);
  // The canvas has the video's own pixel size and is scaled by its class. A video whose size isn't
  // known yet reports 0, which `||` replaces as it does a missing video.
  return (
    <canvas
      ref={canvasRef}
      width={video?.videoWidth || 1920}
      height={video?.videoHeight || 1080}
      className="size-full"
    />
  );
}

/**
 * Makes the edges sliders, for the arrow keys. The corners need none: they only combine two edges.
 */
function useGripSliders() {
  const { t } = useI18n();
  const { setCropRegion } = useEditorStores().appearance.getState();
  const crop = useAppearanceState((state) => state.cropRegion);
  const insets = getCropInsets(crop);
  return (edges: readonly CropEdge[]) => {
    // The grip over the whole crop has no edges, so both names are undefined there. It passes the
    // corner check below and becomes a slider that moves the crop.
    const [edge, second] = edges;
    if (second) return null;
    // A slider has a single number, so the whole crop reports its left inset as the value and
    // reads out both left and top in the text.
    return {
      role: 'slider',
      tabIndex: 0,
      'aria-label': edge ? t(`settings.crop.${edge}`) : t('settings.effects.webcamPosition'),
      'aria-valuenow': insets[edge ?? 'left'],
      'aria-valuetext': edge ? `${insets[edge]}%` : `${insets.left}%, ${insets.top}%`,
      onKeyDown: moveByKeys((dx, dy) => setCropRegion(dragCrop(crop, edges, dx, dy))),
    };
  };
}

function CropEditorSurface({ video }: { video: HTMLVideoElement | null }) {
  const { setCropRegion } = useEditorStores().appearance.getState();
  const crop = useAppearanceState((state) => state.cropRegion);
  const toSlider = useGripSliders();
  const boxRef = useRef<HTMLDivElement>(null);
  const toDragged = useBoxDrag(boxRef, crop, setCropRegion);

  // A missing video and a height of 0 both give 16 / 9, which also avoids dividing by zero.
  const ratio = video?.videoHeight ? video.videoWidth / video.videoHeight : 16 / 9;
  // The crop is kept in fractions of the frame: an `x` of 0.2 and a `width` of 0.5 become 20% and
  // 50%.
  const place = {
    left: `${100 * crop.x}%`,
    top: `${100 * crop.y}%`,
    width: `${100 * crop.width}%`,
    height: `${100 * crop.height}%`,
  };
  // The height follows from the aspect ratio, so its limit is expressed as a width. In a window
  // 1000px high it is min(620, 760) = 620px, and at 500px it is min(310, 260) = 260px. The crop is
  // placed twice: inside the clipped box its huge shadow darkens the rest of the picture, and
  // outside it the grips may hang over the edge without being cut off. Corners come last in
  // `grips`, so they lie above the edges and the whole-crop grip.
  return (
    <div
      ref={boxRef}
      className="relative mx-auto my-2 touch-none select-none"
      style={{ aspectRatio: ratio, width: `min(100%, ${ratio} * ${largestHeight})` }}
    >
      <div className="absolute inset-0 overflow-hidden rounded-control bg-black">
        <VideoMirror video={video} />
        <div className="absolute shadow-[0_0_0_9999px_oklch(0_0_0/0.6)]" style={place} />
      </div>
      <div className="absolute border-2 border-accent" style={place}>
        {grips.map(({ edges, place: side, mark }) => (
          <div
            key={edges.join()}
            data-crop-edge={edges.join('-')}
            {...toSlider(edges)}
            {...toDragged((begun, dx, dy) => dragCrop(begun, edges, dx, dy))}
            className={classNames('absolute grid place-items-center', side)}
          >
            <span
              className={classNames(
                'rounded-full bg-white shadow-[0_0_3px_oklch(0_0_0/0.5)]',
                mark,
              )}
            />
          </div>
        ))}
      </div>
    </div>
  );
}

/** Crops the recording by its edges; the preview follows. */
export function CropDialog() {
  const { t } = useI18n();
  const { ui, parts } = useEditorStores();
  const { handleCancelCropEditor, handleCloseCropEditor } = ui.getState();
  const open = useEditorUiState((state) => state.showCropModal);
  // Every way of closing that the dialog itself reports counts as a cancel; only the button in the
  // footer keeps the crop through `handleCloseCropEditor`.
  return (
    <Dialog
      open={open}
      onOpenChange={(isOpen) => !isOpen && handleCancelCropEditor()}
      size="xl"
      title={t('settings.crop.title')}
      description={t('settings.crop.instruction')}
      footer={
        <Button variant="primary" size="lg" className="min-w-28" onClick={handleCloseCropEditor}>
          {t('common.actions.done')}
        </Button>
      }
    >
      <CropEditorSurface video={parts.videoPlaybackRef.current?.video ?? null} />
    </Dialog>
  );
}
